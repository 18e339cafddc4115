import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from './pipe';

async function createHidden(pipe: Pipe, url: string, headless: boolean): Promise<string> {
  // Without a display the browser knows no hidden pages, and needs none.
  if (headless) return (await pipe.send('Target.createTarget', { url, newWindow: true })).targetId;
  const until = Date.now() + 5000;
  for (;;) {
    try {
      return (await pipe.send('Target.createTarget', { url, hidden: true })).targetId;
    } catch (error) {
      // Right after its start it does not grant them yet.
      if (Date.now() > until) throw error;
      await pause(15);
    }
  }
}

/**
 * The origin under which the document of the client's windows was installed. It is made at the installation, and all
 * cookies and page storage hang on it. The browser's own page on installed apps tells it.
 */
export async function readIdentity(pipe: Pipe, headless: boolean): Promise<string> {
  const targetId = await createHidden(pipe, 'chrome://web-app-internals/', headless);
  const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
  const origin = await findIdentity(pipe, sessionId);
  pipe.tell('Target.closeTarget', { targetId });
  return origin;
}

async function findIdentity(pipe: Pipe, sessionId: string, limitMs = 30_000): Promise<string> {
  const until = Date.now() + limitMs;
  const expression = 'document.querySelector("web-app-internals-app")?.shadowRoot?.textContent ?? ""';
  while (Date.now() < until) {
    const answer = await pipe
      .send('Runtime.evaluate', { expression, returnByValue: true }, sessionId)
      .catch(() => null);
    const text = String(answer?.result.value ?? '');
    const origin = /"manifest_id": "(isolated-app:\/\/[a-z0-9]+)/.exec(text)?.[1];
    if (origin) return origin;
    // A page that is filled already was read before the installation ended.
    if (text.length > 200) await pipe.send('Page.reload', {}, sessionId).catch(() => null);
    await pause(10);
  }
  throw new Error('The browser did not take the document of the client’s windows.');
}
