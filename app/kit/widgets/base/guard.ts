// The page API for widgets, which must also work in a browser: each use is written to the console, or does nothing.
// What the page finds when it is loaded holds for its whole life.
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
