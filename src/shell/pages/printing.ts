import type { Pipe } from '../browser/pipe';
import { BINDING, PRESS, PRINT } from '../inBrowser/protocol';
import { pack } from '../inBrowser/wire';
import type { Messages } from '../messages';
import type { Targets } from '../targets';

/**
 * Tells a stranger's page in a view whether it may print. Only here is known what happened before its present document:
 * many pages lead to another one that prints as soon as it has loaded.
 */
export function limitPrinting(pipe: Pipe, targets: Targets, messages: Messages): void {
  pipe.on('Runtime.bindingCalled', ({ name, payload, executionContextId }, session) => {
    const asks = payload.startsWith(PRINT);
    if (name !== BINDING || (payload !== PRESS && !asks)) return;
    const document = targets.documents.ofContext(session, executionContextId);
    if (!document) return;
    const { page, frameId } = document;
    if (!asks) return void (page.hasPrinted = false);
    messages.keepAnswer(payload.slice(PRINT.length), frameId, Promise.resolve(pack([true, !page.hasPrinted])));
    page.hasPrinted = true;
  });
}
