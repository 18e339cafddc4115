// A lesson that is streamed from the school, over a bad line and from a bad recording. One player plays it all the time.
import { setTimeout as pause } from 'node:timers/promises';
import { partition } from 'lodash-es';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Answer, Answerer } from '@school/answers';
import { segmentsOf } from '@school/media/videos';
import { recordings, streamUrl } from '@school/recordings';
import { startSchool } from '@school/server';
import { schoolOfFile } from '@test/support/home';
import { without } from '@test/support/segments';
import { startHomeApp } from '../home/homeApp';
import { PlaybackRoom } from './playbackRoom';

// Disturbs the school's answers while one player, opened once, plays the same lesson of 40
// seconds, and checks where it gets to and what it tells the pupil. The page gathers its notices
// in a set that `told` reads and empties. Position and notices carry over from test to test, so
// the order matters, and each test takes its disturbance back.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile(startSchool);
let room: PlaybackRoom;

beforeAll(async () => {
  const app = await startHomeApp(school);
  await app.reload(`/course-detail?courseId=710&lessonId=${recordings.single.lessonId}`);
  await app.person.clicks('看回放');
  room = await PlaybackRoom.find(app.client);
  // A slack of 40 seconds accepts each position in the lesson, as only a running picture matters
  // here.
  await room.shows('fractions', 0, 40);
  // An observer also catches notices that vanish before the test looks. The set keeps a repeated
  // text once.
  await room.run(`window.told = new Set();
    const note = () => document.body.innerText.match(/.*(失败|异常|损坏).*/g)?.forEach((text) => told.add(text));
    new MutationObserver(note).observe(document.body, { subtree: true, childList: true }); 0`);
});

const SKIPPED = '这一段视频已损坏，已为你跳过';

/** What the pupil has been told since the last call. */
async function told(): Promise<unknown> {
  const texts = await room.run('[...told]');
  await room.run('told.clear()');
  return texts;
}

/**
 * The first matching request gets the answer and later ones get undefined, so the fault happens a
 * single time.
 */
const once = (answer: Answer): Answerer => {
  let isOver = false;
  return () => (isOver ? undefined : ((isOver = true), answer));
};

const contents = segmentsOf('fractions').map(({ content }) => content);
const segment = (body: Buffer): Answer => ({ body, headers: { 'access-control-allow-origin': '*' } });

test.for<[string, RegExp, Answerer]>([
  ['a connection that breaks', /fractions-06/, once({ ...segment(contents[6]), cut: true })],
  ['a server that is busy for a moment', /fractions-0/, once({ status: 503 })],
  ['two seconds without a line', /recordings/, () => ({ drop: true })],
])('the lesson outlives %s, and says nothing', async ([name, requests, answer]) => {
  // Goes back to the start, so that the jump to 0.75 × 40 = 30 seconds has to cross the lesson.
  // Second 30 is where `fractions-06` begins, at five seconds a segment.
  await room.seeks(0.01);
  await room.shows('fractions', 0);
  const mend = school.answer(requests, answer);
  // The line comes back by itself while the player is still trying.
  if (name.includes('two')) setTimeout(mend, 2000);
  await room.seeks(0.75);
  await room.shows('fractions', 30);
  expect(await told()).toEqual([]);
  mend();
  await room.pauses();
  const records = JSON.parse(String(await room.run('localStorage.vod_player_record_list'))) as Record<string, object>;
  // The lesson is paused, so the saved position and the counter can be compared without a second
  // passing between them.
  expect(Object.values(records)).toEqual([{ totalTime: 40, played: await room.counter() }]);
  // Leaves the lesson playing from about second 30, where the next test expects it after its
  // reload.
  await room.clicks('播放');
});

test('a lesson that is opened without a line plays as soon as the line is back', async () => {
  const mend = school.answer(/recordings/, { drop: true });
  await room.refreshes();
  await room.sees('视频播放失败，请刷新重试');
  mend();
  await room.shows('fractions', 30, 10);
  expect(await told()).not.toContain(SKIPPED);
});

test('on a line that is half as fast as the lesson, a pupil sees as much as in a bare browser', async () => {
  await room.stopsAt('fractions', 0.01);
  await told();
  const asked: string[] = [];
  const headers = { 'access-control-allow-origin': '*' };
  // Segments of ten seconds, of which each but the first takes more than twenty.
  const mend = school.answer(/fractions\/stream/, ({ url }) => {
    // Carries the query of the playlist over to its segments. The requests of the bare browser
    // thus keep their `?bare` and can be told from the player's.
    const lines = [0, 1, 2, 3].map((index) => `#EXTINF:10,\nslow-${index}.ts${new URL(url).search}`);
    return { body: `#EXTM3U\n#EXT-X-TARGETDURATION:10\n${lines.join('\n')}\n#EXT-X-ENDLIST\n`, headers };
  });
  school.answer(/slow-/, ({ url }) => {
    const [, index, browser] = /slow-(\d).ts(.*)/.exec(url)!;
    asked.push(`${browser}${index}`);
    // Two segments of five seconds make one of ten: index 3 takes the contents 6 and 7.
    const body = Buffer.concat(contents.slice(2 * Number(index), 2 * Number(index) + 2));
    return { body, headers, rest: index === '0' ? undefined : pause(22_000) };
  });
  await room.refreshes();
  // The comparison runs in the same page at the same time. It is muted, as browsers may refuse to
  // start a video with sound by script.
  await room.run(`window.bare = Object.assign(document.createElement('video'), { muted: true });
    bare.src = '${streamUrl('fractions')}?bare';
    bare.play()`);
  const places = `[bare, document.querySelector('#listener video')].map(({ currentTime }) => currentTime)`;
  const seen = async () => (await room.run(places)) as number[];
  // Second 21 lies in the third segment, so the bare video has by then got over two slow ones.
  await expect.poll(async () => (await seen())[0], { timeout: 100_000 }).toBeGreaterThan(21);
  const [bare, ours] = await seen();
  expect(ours).toBeGreaterThan(bare - 3);
  const [others, own] = partition(asked, (one) => one.startsWith('?bare'));
  // Without its mark, `?bare2` becomes `2`. The player must have asked for the same segments in
  // the same order, with no extra requests on the slow line.
  expect(own).toEqual(others.map((one) => one.slice(-1)));
  expect(await told()).not.toContain(SKIPPED);
  mend();
  await room.run(`bare.src = ''`);
  await room.refreshes();
});

// The number is the second at which the lesson goes on. Without segment 01, or without sound in 00
// and 01, that is 10. If only 00 is damaged, it is 5.
test.for<[string, RegExp, Answerer, number]>([
  ['lost', /fractions-01/, () => ({ status: 404 }), 10],
  [
    'without sound',
    /fractions-0[01]/,
    ({ url }) => segment(without('sound', contents[Number(/0(\d)\.ts/.exec(url)![1])])),
    10,
  ],
  ['without picture', /fractions-00/, () => segment(without('picture', contents[0])), 5],
])('a segment that is %s is passed over', async ([, requests, answer, next]) => {
  // Stops near the beginning while the segments are still whole, so that the reload meets the
  // damaged ones from there.
  await room.stopsAt('fractions', 0.01);
  const mend = school.answer(requests, answer);
  await room.refreshes();
  await room.shows('fractions', next);
  expect(await told()).toEqual([SKIPPED]);
  // The answer must be taken back before the reload, or the next case would start with the damaged
  // segment.
  mend();
  await room.refreshes();
});
