// A client that shows the real home application, for the roads of one file to share.
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { matches } from '@school/answers';
import { hosts } from '@school/names';
import type { School } from '@school/server';
import { home as homeRoutes } from '@school/services/home';
import { type Client, type ClientOptions, startClient } from '@test/support/client';
import { homeWindow, patience } from '@test/support/home';
import { Person } from '@test/support/person';
import { signInAtStart } from '@test/support/signIn';

/** The name of a request to the client, and its arguments. */
export type HostCall = [name: string, ...args: unknown[]];

/** Notes what the page asks of the client, which still gets it. */
const journalScript = `<script>
  window.journal = [];
  const invoke = KCefClient.invokeMethod;
  KCefClient.invokeMethod = (...call) => (journal.push(call), invoke(...call));
</script>`;

function keepJournal(school: School): void {
  school.answer({ host: hosts.www, path: '/home' }, async (request) => {
    const page = await homeRoutes.find((route) => matches(route, request))!.answer(request);
    return { ...page, body: (page.body as Buffer).toString().replace('<title>', `${journalScript}<title>`) };
  });
}

/** Call it in `beforeAll`, with the school of `schoolOfFile(startSchool)`. */
export async function startHomeApp(
  school: School,
  { signedIn = true, ...options }: { signedIn?: boolean } & Omit<ClientOptions, 'school'> = {},
): Promise<HomeApp> {
  keepJournal(school);
  if (signedIn) signInAtStart(school);
  const client = await startClient({ school, ...options });
  const { id, pageId } = await homeWindow(client);
  const app = new HomeApp(client, id, pageId);
  await app.isUp();
  if (signedIn) await app.called('Login');
  return app;
}

export class HomeApp {
  readonly person: Person;

  constructor(
    readonly client: Client,
    readonly window: number,
    readonly page: number,
  ) {
    this.person = new Person(client, page);
  }

  run = <Result = unknown>(code: string): Promise<Result> => this.client.run(this.page, code) as Promise<Result>;

  /** Runs the code again and again until it gives something. */
  until = <Result = unknown>(code: string, timeoutMs?: number): Promise<NonNullable<Result>> =>
    this.client.waitFor(() => this.run<Result>(code), timeoutMs);

  /** The school's page, not the offline one, which looks alike. */
  async isUp(): Promise<void> {
    const isThere = 'location.pathname === "/home" && !window.isLeft && document.querySelector("#app .win-header")';
    await this.until(`Boolean(${isThere})`, patience);
  }

  /** Loads the page anew, at a route: no kept page, no back stack and no journal is left. */
  async reload(route = '/program'): Promise<void> {
    await this.run(`isLeft = true; history.replaceState(null, '', ${JSON.stringify(`#${route}`)}); location.reload()`);
    await this.isUp();
  }

  /** As a page would, for a route to which no click leads. */
  async push(route: string): Promise<void> {
    const router = 'document.getElementById("app").__vue_app__.config.globalProperties.$router';
    await this.run(`${router}.push(${JSON.stringify(route)}).then(() => null)`);
  }

  /** As the system tells the client, and the browser a page. */
  async setOnline(isOnline: boolean): Promise<void> {
    const news = isOnline ? 'online' : 'offline';
    await this.client.raise('network', news);
    await this.run(`Object.defineProperty(navigator, 'onLine', { value: ${isOnline}, configurable: true });
      dispatchEvent(new Event('${news}'))`);
  }

  /** With its query. */
  route = (): Promise<string> => this.run('location.hash.slice(1)');

  storage = (): Promise<Record<string, string>> => this.run('({ ...localStorage })');

  /** What the page has asked of the client since it was loaded or the journal was emptied: all, or those of these names. */
  async journal(...names: string[]): Promise<HostCall[]> {
    return (await this.run<HostCall[]>('journal')).filter(([name]) => names.length === 0 || names.includes(name));
  }

  emptyJournal = (): Promise<unknown> => this.run('journal.length = 0');

  /** The arguments of the latest call of that name, as soon as there is one. */
  async called(name: string): Promise<unknown[]> {
    return (await this.client.waitFor(async () => (await this.journal(name)).at(-1))).slice(1);
  }

  /** Writes a picture of the window, once nothing fades any more. */
  async picture(file: string): Promise<void> {
    await this.until('document.getAnimations().every(({ effect }) => effect.getTiming().iterations === Infinity)');
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, await this.client.do('picture', { window: this.window }), 'base64');
  }
}
