// Random steps of a pupil and the machine, faster than the client can follow. Whatever their order, in the end one
// window must be visible, and the client must answer.
//
//   npx vitest run --project roads test/roads/room/random            a minute
//   RANDOM_SECONDS=600 npx vitest run ...                            longer
//   SEED=123 npx vitest run ...                                      the same steps once more
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { machineFolder } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';
import { Pupil } from './classes';

const seconds = Number(process.env.RANDOM_SECONDS ?? 60);
const firstSeed = Number(process.env.SEED ?? Date.now() % 1_000_000);

const school = await startTrialSchool();
afterAll(() => school.close());

const OLDER_ROOM = '/classroom/older';
school.answer(OLDER_ROOM, { body: '<!doctype html><title>Older room</title>' });

/** Returns a source of random numbers, each below a limit. The same seed gives the same numbers. */
function numbersOf(seed: number): (below: number) => number {
  let state = seed + 1;
  return (below) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

type Step = [name: string, act: () => unknown, weight: number];

function stepsOf(pupil: Pupil, random: (below: number) => number): Step[] {
  const { client } = pupil;
  const lesson = (): { lessonId: number } => ({ lessonId: 1 + random(3) });
  /** Does something in the latest room, if there is one. */
  const inRoom = (act: (room: Awaited<ReturnType<Pupil['rooms']>>[number]) => unknown) => async () => {
    const room = (await pupil.rooms()).at(-1);
    if (room) await act(room);
  };
  const enter = (more = {}) => pupil.enter({ enter: pupil.roomUrl({ ...lesson(), ...more }) });
  const enterOlder = () => pupil.enter(pupil.roomUrl(lesson(), OLDER_ROOM));
  return [
    ['enter', () => enter(), 5],
    ['enter an AI room', () => enter({ ai: 1, isTeacher: 1 }), 2],
    ['enter an older room', enterOlder, 2],
    ['switch', inRoom((room) => pupil.switchTo(room, lesson())), 4],
    ['leave', inRoom((room) => pupil.leave(room)), 3],
    ['close', inRoom(({ id }) => client.do('close', { window: id })), 3],
    ['crash', inRoom(({ pageId }) => client.do('crash', { page: pageId })), 3],
    ['crash a view', inRoom(({ views }) => views[0] && client.do('crash', { page: views[0].pageId })), 2],
    [
      'add a view',
      inRoom((room) => pupil.ask(room, `bvManager.createBrowserView({ name: 'room', url: location.href })`)),
      3,
    ],
    [
      'on to other pages',
      inRoom((room) => pupil.ask(room, `invokeMethod.PCStageSwitch('BEFORE_CLASS_LIVE', { url: location.href })`)),
      2,
    ],
    ['the network goes', () => (isLost = true), 2],
    ['the network comes', () => (isLost = false), 3],
  ];
}

/** The copy of the cloud rules for native parts. */
interface Rules {
  rule: { from: string; group: unknown[] }[];
}

let isLost = false;
school.answer({ path: /^\/(classroom|tevconf)\// }, () => (isLost ? { drop: true } : undefined));

test(
  'no order of quick steps leaves the pupil without a window',
  async () => {
    const end = Date.now() + seconds * 1000;
    let pupil: Pupil | undefined;
    for (let seed = firstSeed; seed === firstSeed || Date.now() < end; seed++) {
      pupil ??= await Pupil.start(school);
      const { client, home } = pupil;
      const random = numbersOf(seed);
      const steps = stepsOf(pupil, random);
      const all = steps.flatMap((step) => Array.from({ length: step[2] }, () => step));
      const done: string[] = [`SEED=${seed}`];
      // Any messages are closed by the pupil.
      for (let box = 0; box < 5; box++) await client.do('dialog', { answer: 0 });
      for (let count = 3 + random(8); count > 0; count--) {
        const [name, act] = all[random(all.length)];
        const pause = [0, 0, 20, 100, 300, 1000][random(6)];
        done.push(`${name}, ${pause} ms`);
        // The next step does not wait for this one.
        void Promise.resolve(act()).catch(() => undefined);
        await new Promise((next) => setTimeout(next, pause));
      }
      isLost = false;

      const story = done.join('; ');
      // The client has settled if only the room or home window is visible, its page has loaded, and nothing changes.
      let since = Date.now();
      let last = '';
      const isSettled = async (): Promise<boolean> => {
        const windows = await client.windows();
        const inSight = windows.filter(({ visible }) => visible);
        const states = await Promise.all(inSight.map(({ pageId }) => client.run(pageId, 'document.readyState')));
        const now = JSON.stringify([windows.map(({ id, visible, url }) => [id, visible, url]), states]);
        if (now !== last) since = Date.now();
        last = now;
        // A hidden room is still being closed.
        if (windows.some(({ id, visible }) => id !== home.id && !visible)) return false;
        return windows.length <= 2 && states.length === 1 && states[0] === 'complete' && Date.now() - since > 1000;
      };
      await client.waitFor(isSettled, 40_000).catch((error: Error) => {
        throw new Error(`${story}\n${error.message}\n${last}`);
      });
      expect(await client.run(home.pageId, '1 + 1'), story).toBe(2);
      const rooms = await pupil.rooms();
      expect((await client.do('awake')).length, story).toBe(rooms.length);
      // The rules of a class end with it.
      const { rule } = JSON.parse(readFileSync(join(machineFolder(client), 'Temp/rules.tmp'), 'utf8')) as Rules;
      if (rooms.length === 0) expect(rule.find(({ from }) => from === 'course')?.group, story).toEqual([]);
    }
  },
  (seconds + 180) * 1000,
);
