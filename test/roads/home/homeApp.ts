// A client with the real home application, which the roads of a file share.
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

/** Lists the page's calls to the client, and passes them on. */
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

/** To be called in `beforeAll`, with the school of `schoolOfFile(startSchool)`. */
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

  /** Runs the code again and again until it returns something. */
  until = <Result = unknown>(code: string, timeoutMs?: number): Promise<NonNullable<Result>> =>
    this.client.waitFor(() => this.run<Result>(code), timeoutMs);

  /**
   * Waits for the school's home page. The offline page looks alike, but does not count, nor does the header that shows
   * while the first page's scripts are still on their way.
   */
  async isUp(): Promise<void> {
    const isThere = 'location.pathname === "/home" && !window.isLeft && document.querySelector("#app .win-header")';
    const isWaiting = 'document.querySelector(".failed-start > main")';
    await this.until(`Boolean(${isThere}) && !${isWaiting}`, patience);
  }

  /** Reloads the page at a route. Afterwards it has no kept pages, no history and an empty journal. */
  async reload(route = '/program'): Promise<void> {
    await this.run(`isLeft = true; history.replaceState(null, '', ${JSON.stringify(`#${route}`)}); location.reload()`);
    await this.isUp();
  }

  /** Changes the route as a page would, for routes to which no click leads. */
  async push(route: string): Promise<void> {
    const router = 'document.getElementById("app").__vue_app__.config.globalProperties.$router';
    await this.run(`${router}.push(${JSON.stringify(route)}).then(() => null)`);
  }

  /** Reports the state of the network, as the system does to the client and the browser to a page. */
  async setOnline(isOnline: boolean): Promise<void> {
    const news = isOnline ? 'online' : 'offline';
    await this.client.raise('network', news);
    await this.run(`Object.defineProperty(navigator, 'onLine', { value: ${isOnline}, configurable: true });
      dispatchEvent(new Event('${news}'))`);
  }

  /** The current route with its query. */
  route = (): Promise<string> => this.run('location.hash.slice(1)');

  storage = (): Promise<Record<string, string>> => this.run('({ ...localStorage })');

  /** The page's calls since it was loaded or the journal was emptied. With names, only calls of these names. */
  async journal(...names: string[]): Promise<HostCall[]> {
    return (await this.run<HostCall[]>('journal')).filter(([name]) => names.length === 0 || names.includes(name));
  }

  emptyJournal = (): Promise<unknown> => this.run('journal.length = 0');

  /** Waits for a call of this name, and returns the arguments of the latest. */
  async called(name: string): Promise<unknown[]> {
    return (await this.client.waitFor(async () => (await this.journal(name)).at(-1))).slice(1);
  }

  /** Writes a picture of the window as soon as all animations have ended. */
  async picture(file: string): Promise<void> {
    await this.until('document.getAnimations().every(({ effect }) => effect.getTiming().iterations === Infinity)');
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, await this.client.do('picture', { window: this.window }), 'base64');
  }
}
