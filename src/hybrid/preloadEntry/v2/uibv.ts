// Runs in the pages of an overlay before their scripts, but not in their frames.
import { openPage, setUp } from '../../render/v2/members';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

/** Runs last. So far, overlays need nothing more. */
function preloadExtra(): void {}

setUp('preload-bv挂载出错', () => {
  openPage(client, 'browserView').add('__container__', '__browserViewName__', 'invokeEmitOn');
  Object.assign(window, { __LOGGER_NAME__: '' });
  preloadExtra();
});
