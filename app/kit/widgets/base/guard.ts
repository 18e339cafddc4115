// The page API for widgets. Each call is written to the console; in a plain browser, calls do nothing.
// Whether the page has the API is checked only once, when the page is loaded.
import { log } from './console';
import { define } from './registry';

type Client = Pick<NonNullable<Window['KCefClient']>, 'invokeMethod' | 'addEventListener'>;

function guarded(client?: Client): Client {
  if (!client) {
    console.warn('KCefClient is undefined');
    return { invokeMethod: () => undefined, addEventListener: () => undefined };
  }
  return {
    invokeMethod(...call) {
      log('invokeMethod', ...call);
      client.invokeMethod(...call);
    },
    addEventListener(name, callback) {
      log('addEventListener', name);
      client.addEventListener(name, (...payload) => {
        log(name, ...payload);
        callback(...payload);
      });
    },
  };
}

export const KCefClient = guarded(window.KCefClient);

define('win-common:widget/common/faultKCef/faultKCef', () => ({ KCefClient }));
