import { afterAll, beforeAll, expect, test } from 'vitest';
import type { School } from '@school/server';
import { methodsV1, type MethodNameV1, type MethodV1, unfilteredReplies } from '@/hybrid/sharedIPC/v1/methods';
import { startClient, type Client } from '@test/support/client';
import { logsOf, patience } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';
import { cases, programs, type Surroundings } from './cases';

let school: School;
let client: Client;
let caller: Surroundings;
beforeAll(async () => {
  school = await startTrialSchool();
  school.answer('/caller', { body: listener });
  client = await start();
  caller = await openCaller(client);
});
afterAll(() => school.close());

const replies = Object.values<MethodV1>(methodsV1).flatMap(({ reply = {} }) => Object.keys(reply));

const listener = `<!doctype html><script>
  window.heard = [];
  for (const name of ${JSON.stringify([...replies, 'OnExitVideoShow'])})
    KCefClient.addEventListener(name, (payload) => heard.push([name, payload]));
</script>`;

async function start(): Promise<Client> {
  const started = await startClient({ school, env: { PATH: `${programs}:${process.env.PATH}` } });
  // The client answers pages only once it has made its home window.
  await started.waitFor(async () => (await started.windows()).some(({ url }) => url.includes('/home')), 50_000);
  // The system refuses to open files, since one that can install upgrades would get a folder for them.
  await started.raise('desktop', 'refuses');
  return started;
}

async function openCaller(client: Client): Promise<Surroundings> {
  const { id, pageId } = await client.do('open', { url: school.url('course', '/caller') }, patience);
  return { client, school, page: pageId, window: id };
}

/** Calls a method, after emptying the lists of replies and log lines. */
async function call({ client, page }: Surroundings, name: string, args: unknown[]): Promise<void> {
  client.output = '';
  // A call may close the page.
  const sent = `KCefClient.invokeMethod(...${JSON.stringify([name, ...args])})`;
  await client.run(page, `heard.length = 0; setTimeout(() => ${sent})`);
}
const heard = ({ client, page }: Surroundings): Promise<unknown[]> => client.run(page, 'heard') as Promise<unknown[]>;

const callable = (Object.entries(methodsV1) as [MethodNameV1, MethodV1][]).filter(([, { hidden }]) => !hidden);

const rows = callable.flatMap(([name]) =>
  (cases[name] ?? []).map((one) => ({ title: one.name ? `${name}, ${one.name}` : name, name, one })),
);

test('every method has its case', () => {
  const names = new Set(rows.map(({ name }) => name));
  expect(callable.map(([name]) => name).filter((name) => !names.has(name))).toEqual([]);
});

test.for(rows)('$title', async ({ name, one }, { skip }) => {
  skip(one.isLeftOut ?? false);
  const around = one.inOwnClient
    ? await openCaller(await start())
    : one.inOwnWindow
      ? await openCaller(client)
      : caller;
  await one.given?.(around);
  await call(around, name, one.args ?? []);
  if (one.hears) {
    const [reply, payload] = one.hears;
    const isRecord = typeof payload === 'object' && payload !== null && !('asymmetricMatch' in payload);
    const isAddressed = isRecord && !unfilteredReplies.has(reply);
    await around.client.waitFor(async () => (await heard(around)).length > 0);
    expect(await heard(around)).toEqual([[reply, isAddressed ? { fromid: around.window, ...payload } : payload]]);
  }
  if (one.logs) await around.client.waitFor(() => around.client.output.match(one.logs!));
  await one.shows?.(around);
});

// No check of an argument accepts a number.
const checksOf = ({ first, list = [] }: MethodV1) => (first ? [first] : list);
const checked = callable.filter(([, method]) => !checksOf(method).every((check) => check(5)));

test.for(checked)('%s with wrong arguments has no effect but a line in the log', async ([name, method]) => {
  const wrong = checksOf(method).map(() => 5);
  await call(caller, name, wrong);
  // The client writes this line only once in a minute, and the test may be tried again before.
  await client.waitFor(() => logsOf(client).includes(`${name}: wrong arguments`));
  expect(await heard(caller)).toEqual([]);
});
