import type { Client } from '@test/support/client';

interface School {
  answer(path: string, answer: { body: string }): () => void;
  url(host: 'www', path: string): string;
}

export interface TestPage {
  run(code: string): Promise<unknown>;
  /** Returns the answer's text. Fails if the request fails in the page. */
  fetch(url: string, options?: RequestInit): Promise<string>;
  /** Adds an element to the page, and waits until it has loaded. */
  load(element: 'script' | 'img' | 'link', url: string, more?: Record<string, unknown>): Promise<unknown>;
  reload(): Promise<void>;
}

/** Opens a page of the school in a new window. */
export async function openPage(client: Client, school: School, url = school.url('www', '/page')): Promise<TestPage> {
  const undo = school.answer('/page', { body: '<!doctype html><title>Page</title>' });
  const { pageId } = await client.do('open', { url }, 60_000);
  undo();
  const run = (code: string): Promise<unknown> => client.run(pageId, code);
  return {
    run,
    fetch: (address, options = {}) =>
      run(
        `fetch(${JSON.stringify(address)}, ${JSON.stringify(options)}).then((answer) => answer.text())`,
      ) as Promise<string>,
    load: (element, address, more = {}) =>
      run(`new Promise((done, fail) => {
        const element = document.createElement('${element}');
        element.onload = () => done(true);
        element.onerror = () => fail(new Error('not loaded'));
        const address = ${JSON.stringify(address)};
        Object.assign(element, { src: address, href: address }, ${JSON.stringify(more)});
        document.head.append(element);
      })`),
    async reload() {
      await run('window.isOld = true; location.reload()');
      await client.waitFor(() => run('!window.isOld && document.readyState === "complete"'));
    },
  };
}
