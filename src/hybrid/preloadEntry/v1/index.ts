// Runs before the scripts of every page of a first-generation window, in its frames too.
import { write } from '../../render/pageConsole';
import { addRecordPlayer } from '../../render/plugins';
import { openHomeStorage } from '../../render/v1/homeStorage';
import { KCefClient } from '../../render/v1/KCefClient';
import type { PageMessenger } from '../../sharedIPC/messenger';
import markPage from '../../testPreolad';

declare const client: PageMessenger;

declare global {
  interface Window {
    /** The client has the home page hand its storage over before it leaves it. */
    client_localStorage?: () => void;
    /** The top frame's console, which its frames write to. */
    _console?: Console;
  }
}

/**
 * Frames of the page's own origin show the navigator of the frame around them and write to the console of the top frame.
 * Frames of other origins cannot reach these; the log of the pages has their lines all the same.
 */
function joinFrames(): void {
  if (window.top === window) {
    window._console = console;
    return;
  }
  try {
    const { navigator } = window.parent;
    const { _console } = window.top as Window;
    Object.defineProperty(window, 'navigator', { configurable: true, get: () => navigator });
    if (_console) window.console = _console;
  } catch {
    // Another origin's.
  }
}

const COLLECT_EVERY_MS = 2 * 60 * 1000;

write('KCefClient injected', location.href);
// Signs the page's calls. Frames sign with their address.
if (window.top === window) window.ele_winId = client.windowId;
const api = new KCefClient(client);
window.KCefClient = api;
addRecordPlayer(client);

addEventListener('DOMContentLoaded', () => {
  client.send('crashReport', 'BeforeClass');
});

// There where the engine offers it.
const { gc } = window;
if (gc) setInterval(() => void gc(), COLLECT_EVERY_MS);

joinFrames();

window.client_localStorage = openHomeStorage(client, api);

if (client.values.isCoreLayout) markPage(window);
