import type { Pipe } from '../browser/pipe';
import { BINDING, SOUND, USE_UP_CLICK } from '../inBrowser/protocol';
import type { Messages } from '../messages';
import { may } from '../rights';
import type { Targets } from '../targets';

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
    if (isTop && !/sameDocument/i.test(navigationType)) click(session, `${USE_UP_CLICK}()`);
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
