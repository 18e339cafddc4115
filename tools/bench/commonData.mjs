// Times how a page reads a value of the lesson's data, beside one plain synchronous call to the main process.
import { Bench } from './support.mjs';

/** Returns the number of values, and times in ms: for the first read of all, for one value again, and for one call. */
const measure = `(() => {
  const { CommonData, localData } = KCefClient;
  const time = (count, work) => {
    const start = performance.now();
    for (let turn = 0; turn < count; turn++) work(turn);
    return (performance.now() - start) / count;
  };
  // This takes the names without reading a value, since the first read fetches all values.
  const members = Object.entries(Object.getOwnPropertyDescriptors(CommonData));
  const names = members.filter(([, { get }]) => get).map(([name]) => name);
  const first = time(1, () => names.map((name) => CommonData[name]));
  CommonData.setLiveRoomId(1001);
  time(1000, () => CommonData.getLiveRoomId());
  // The page does not keep members of records, so each read is a call.
  return [names.length, first, time(20000, () => CommonData.getLiveRoomId()), time(200, () => localData.get('a.b'))];
})()`;

const micro = (ms) => Number((ms * 1000).toPrecision(3));

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const client = await bench.client(await school.runtimeFile(bench.folder));
    const { pageId } = await client.ask({ do: 'open', url: school.url('course') });
    const [count, first, again, call] = await client.run(pageId, measure);
    return [
      {
        name: 'a value of the lesson read by a page, beside a synchronous call',
        ours: micro(again),
        beside: micro(call),
        unit: 'µs',
      },
      {
        name: `its ${count} values for the first time, beside as many calls`,
        ours: micro(first),
        beside: micro(call * count),
        unit: 'µs',
      },
    ];
  });
