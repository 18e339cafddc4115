import type { Pipe } from '../browser/pipe';
import { BINDING, SOUND } from '../inBrowser/protocol';
import type { Messages } from '../messages';
import { may } from '../rights';
import type { Targets } from '../targets';

/** What a page sends to itself to use up its click. No listener of the page hears it. */
const TO_ITSELF = '__usedUp';

/**
 * Uses up the click that the page is given. Otherwise it could fill the screen for some seconds, and an address to which
 * it goes by itself would count as the person's wish. A page can pass a right on only after a click, and only once.
 */
const USE_UP = `(() => {
  const hear = (event) => {
    if (event.data !== '${TO_ITSELF}') return;
    event.stopImmediatePropagation();
    removeEventListener('message', hear, true);
  };
  postMessage('${TO_ITSELF}', { targetOrigin: origin, delegate: 'fullscreen' });
  addEventListener('message', hear, true);
})()`;

/**
 * The browser lets a document play sound once the person has clicked into it. A stranger's frame has to wait for that.
 * All others play by themselves: the client gives them a click before their first script runs. `awaitSound` is their
 * side of it.
 */
export function letPagesPlay(pipe: Pipe, targets: Targets, messages: Messages): void {
  const click = (session: string, expression: string, uniqueContextId?: string): void =>
    pipe.tell('Runtime.evaluate', { expression, uniqueContextId, userGesture: true }, session);

  pipe.on('Page.frameStartedNavigating', ({ frameId, navigationType }, session) => {
    const isTop = targets.pageOfSession(session)?.targetId === frameId;
    // The browser holds the command back until the next document is there.
    if (isTop && !/sameDocument/i.test(navigationType)) click(session, USE_UP);
  });
  pipe.on('Runtime.bindingCalled', ({ name, payload, executionContextId }, session) => {
    if (name !== BINDING || !payload.startsWith(SOUND)) return;
    const document = targets.documents.ofContext(session, executionContextId);
    if (!document) return;
    // A click counts for the documents around the frame, too. So a stranger gets none by framing a page of the school.
    if (may(document, 'playSound')) click(session, '', document.uniqueContextId);
    messages.keepAnswer(payload.slice(SOUND.length), document.frameId, Promise.resolve(''));
  });
}
