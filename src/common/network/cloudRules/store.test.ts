import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { CloudRulesTmpKey } from '@/enum/net';
import type { Answer, Answerer } from '@school/answers';
import { startSchool } from '@school/server';
import { enrol } from '@test/support/units';
import { getLocalRules, type RuleEntry, type RuleGroup } from './ruleList';
import { getRequestURL } from './requests';
import { RulesFile } from './rulesFile';
import { DoubleCloudRules } from './store';

const school = await enrol(await startSchool());
const front = '/tevconf/cloud/frontreqctrl';
const ing = '/tevconf/cloud/reqctrl';
const entry = (domain: string, ...patterns: string[]): RuleEntry => ({ domain, patterns });
const [before, inClass, builtIn] = [
  { cfg: [entry('b.test', '/b/')], extra: 1 },
  { cfg: [entry('c.test', '/c/')] },
  getLocalRules(),
];

const answer = (path: string, given: Answer | Answerer) => onTestFinished(school.answer(path, given));
const course = { lessonId: 7, courseId: 8 };

let path: string;
let clock: number;
let store: DoubleCloudRules;

const written = () => (JSON.parse(readFileSync(path, 'utf8')) as { rule: { group: RuleEntry[] }[] }).rule;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  path = join(mkdtempSync(join(tmpdir(), 'rules-')), 'Temp/rules.tmp');
  clock = 0;
  store = new DoubleCloudRules(new RulesFile(path), () => clock);
  clock = 1000;
  school.requests.length = 0;
  localData.set('appInfo', { uid: 42, version: '1.2', versionCode: 12, appId: 'app' });
  memoryData.set(MemoryKey.cookie, 'a=1');
  memoryData.set(MemoryKey.isOnline, 'online');
  answer(front, { body: { errNo: 0, data: before } });
  answer(ing, { body: { errNo: 0, data: inClass } });
});

afterEach(() => void vi.useRealTimers());

it('has the rules of before class, then those of the class in front of them, until it is left', async () => {
  await store.initLocalRules();
  expect(store.getAllRules()).toEqual([before, builtIn]);
  expect(school.requests[0].query).toEqual({ __tips__: '', uid: '42' });
  expect(written()).toEqual([
    { from: 'noctil', group: before.cfg },
    { from: 'course', group: [] },
  ]);

  expect(await store.getCourseRules(course)).toBe(true);
  expect(school.requests[1].query).toMatchObject({
    lessonId: '7',
    courseId: '8',
    uid: '42',
    version: '1.2',
    versionCode: '12',
    appId: 'app',
    platfromId: '1',
  });
  clock += 200;
  expect(await store.getCourseRules(course)).toBe(true);
  expect(store.getAllRules()).toEqual([inClass, before, builtIn]);
  expect(written()).toMatchObject([{ group: before.cfg }, { group: inClass.cfg }]);

  await store.removeCourseRules();
  expect(store.getAllRules()).toEqual([before, builtIn]);
  expect(written()).toMatchObject([{ group: before.cfg }, { group: [] }]);
});

it('leaves a class its rules when those of before class come late', async () => {
  let send = (): void => {};
  const sent = new Promise<void>((done) => (send = done));
  answer(front, () => sent.then(() => ({ body: { errNo: 0, data: before } })));
  const late = store.getBeforeClassRules();
  clock += 10;
  await store.getCourseRules(course);
  send();
  await late;
  expect(store.getAllRules()).toEqual([inClass, before, builtIn]);
  await store.removeCourseRules();
  expect(written()).toMatchObject([{ group: before.cfg }, { group: [] }]);
});

it('forgets the class in which the last run was killed', async () => {
  await store.getCourseRules(course);
  memoryData.set(MemoryKey.isOnline, 'offline');
  await new DoubleCloudRules(new RulesFile(path)).initLocalRules();
  expect(written()).toMatchObject([{ group: [] }, { group: [] }]);
});

it('has the built-in rules when offline, and a class can be entered and left on them', async () => {
  memoryData.set(MemoryKey.isOnline, 'offline');
  expect(await store.initLocalRules()).toEqual([builtIn]);
  expect(school.requests).toEqual([]);
  await store.getCourseRules(course);
  expect(store.getAllRules()).toEqual([inClass, {}, builtIn]);
  await store.removeCourseRules();
  expect(store.getAllRules()).toEqual([{}, builtIn]);
});

it.each<[string, Answer, isRefusal: boolean]>([
  ['refuses', { body: { errNo: 5, data: before } }, true],
  ['sends something else', { body: { errNo: 0, data: 'x.test' } }, false],
  ['sends broken rules', { body: { errNo: 0, data: { cfg: 'x.test' } } }, false],
  ['is down behind its gateway', { status: 502, body: { message: 'Bad Gateway' } }, false],
])('keeps what it has when the service %s', async (_what, given, isRefusal) => {
  await store.initLocalRules();
  answer(front, given);
  answer(ing, given);
  clock += 200;
  expect(await store.getBeforeClassRules()).toBe(false);
  const refused = store.getCourseRules(course).catch(() => 'broken');
  expect(await refused).toBe(isRefusal ? false : 'broken');
  expect(store.getAllRules()).toEqual([before, builtIn]);
});

it.each([[{ cfg: null }], [{ cfg: [] }], [{}], [[]], [''], [null], [undefined]])(
  'takes the data %j of a good answer for no rules',
  async (data) => {
    await store.initLocalRules();
    answer(front, { body: { errNo: 0, data } });
    answer(ing, { body: { errNo: 0, data } });
    clock += 200;
    await store.getBeforeClassRules();
    expect(await store.getCourseRules(course)).toBe(true);
    expect(store.getAllRules()?.map(({ cfg = [] }) => cfg)).toEqual([[], [], builtIn.cfg]);
    expect(written()).toMatchObject([{ group: [] }, { group: [] }]);
  },
);

it('enters a class although some of its rules are broken', async () => {
  const stream = { domain: 'x.test', name: 'stream' };
  const good = entry('y.test', '/y/');
  const cfg = [null, { patterns: ['/z/'] }, stream, { ...good, patterns: [null, '/y/'] }];
  answer(ing, { body: { errNo: 0, data: { cfg } } });
  expect(await store.getCourseRules(course)).toBe(true);
  expect(store.getAllRules()?.[0]).toEqual({ cfg: [{ ...stream, patterns: [] }, good] });
});

it('takes no pattern that begins every path, also from a service that writes numbers and lists differently', async () => {
  const cfg = { 1: { domain: 'y.test', patterns: { 0: '', 2: '/y/', 3: ' ', 4: 'y/' } } };
  answer(ing, { body: { errNo: '0', data: { cfg } } });
  expect(await store.getCourseRules(course)).toBe(true);
  expect(store.getAllRules()?.[0]).toEqual({ cfg: [entry('y.test', '/y/')] });
});

it.each(['https://a.test:8443', 'a.test:8443/', ' //a.test:8443/x?y ', 'https:/a.test:8443', 'https:\\\\a.test:8443'])(
  'finds the host in %j',
  async (domain) => {
    answer(ing, { body: { errNo: 0, data: { cfg: [entry(domain, '/a/'), entry('https://', '/b/')] } } });
    expect(await store.getCourseRules(course)).toBe(true);
    expect(store.getAllRules()?.[0]).toEqual({ cfg: [entry('a.test:8443', '/a/')] });
  },
);

it('survives a service that does not answer', async () => {
  answer(front, { drop: true });
  answer(ing, { drop: true });
  await store.initLocalRules();
  await store.updateBeforeClassRules();
  expect(store.getAllRules()).toEqual([builtIn]);
  await expect(store.getCourseRules(course)).rejects.toEqual({});
});

it('asks again with growing pauses until the rules have come, and tells of them once', async () => {
  const undo = school.answer(front, { status: 503 });
  store.onChange = vi.fn();
  /** Lets the time pass until the next request, and returns how long that was. */
  const next = async (): Promise<number> => {
    const [since, { length }] = [clock, school.requests];
    while (school.requests.length === length) {
      if (clock - since > 1_000_000) throw new Error('no request any more');
      clock += 100;
      await vi.advanceTimersByTimeAsync(100);
      await new Promise(setImmediate);
    }
    return clock - since;
  };
  const home = store.prepareHome(store.initLocalRules());
  await school.waitFor(front);
  await next();
  await home;
  const pauses = [await next(), await next(), await next()];
  expect(pauses[2]).toBeGreaterThan(3000);
  expect(store.onChange).not.toHaveBeenCalled();
  undo();
  await next();
  await expect.poll(() => store.getAllRules()).toEqual([before, builtIn]);
  expect(store.onChange).toHaveBeenCalledOnce();
  const { length } = school.requests;
  clock += 1_000_000;
  await vi.advanceTimersByTimeAsync(1_000_000);
  clock += 1000;
  await store.updateBeforeClassRules();
  expect(school.requests).toHaveLength(length + 1);
  expect(store.onChange).toHaveBeenCalledOnce();
});

it('asks at once however fast the start was, and then not twice in a moment', async () => {
  const young = new DoubleCloudRules(new RulesFile(path), () => clock);
  await young.updateBeforeClassRules();
  clock += 500;
  await young.updateBeforeClassRules();
  expect(school.requests).toHaveLength(1);
  clock += 1;
  await young.updateBeforeClassRules();
  expect(await young.getCourseRules(course)).toBe(true);
  clock += 199;
  expect(await young.getCourseRules(course)).toBeUndefined();
  clock += 1;
  expect(await young.getCourseRules(course)).toBe(true);
  expect(school.requests).toHaveLength(4);
});

it.each([
  ['https://www.korvani.test/room?lessonId=3&courseId=4', '3', '4'],
  ['{"initUrl":"https://www.korvani.test/room?lessonId=3"}', '3', '0'],
  ['{"enter":"https://www.korvani.test/room"}', '0', '0'],
])('finds the ids of a class in %s', async (argument, lessonId, courseId) => {
  expect(await store.getCourseRules(['', argument])).toBe(true);
  expect(school.requests[0].query).toMatchObject({ lessonId, courseId });
});

it('needs no rules for a lesson on the disk', async () => {
  expect(await store.getCourseRules(['', 'file:///lessons/1/index.html'])).toBe(true);
  expect(school.requests).toEqual([]);
});

it('finds the rule service of the test environment beside its app host', () => {
  expect(getRequestURL('Front', 'https://www-t7.tallyhelm.test')).toBe(
    'https://tevconf-t7.tallyhelm.test/tevconf/cloud/frontreqctrl?__tips__=',
  );
});

it('writes the file in the order of the calls, merged as its readers know it', async () => {
  const file = new RulesFile(path);
  const [a, b, c, other] = [entry('x', '/a'), entry('x', '/b'), entry('x', '/c'), entry('y', '/d')];
  const write = (group: RuleEntry[], type: CloudRulesTmpKey) => file.wirteRulesFile(group, type);
  void write([a], 'noctil');
  void write([a, b, other], 'course');
  await write([a, b, c], 'noctil');
  expect(written()).toEqual([
    { from: 'noctil', group: [entry('x', '/a', '/b'), entry('x', '/b', '/c')] },
    { from: 'course', group: [entry('x', '/a', '/b'), other] },
  ]);
});

it.each(['{"rule":', '{}', ''])('writes a file anew that holds %j', async (text) => {
  const file = new RulesFile(path);
  await file.wirteRulesFile([entry('x', '/a')], 'noctil');
  writeFileSync(path, text);
  await file.wirteRulesFile([entry('y', '/b')], 'course');
  expect(written()).toMatchObject([{ group: [] }, { group: [entry('y', '/b')] }] satisfies RuleGroup[]);
});
