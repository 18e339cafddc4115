// Runs in every page of a first-generation window and in the page's frames, before their scripts.
import { write } from '../../render/pageConsole';
import { addRecordPlayer } from '../../render/plugins';
import { openHomeStorage } from '../../render/v1/homeStorage';
import { introduceDocument } from '../../render/v1/framedCallers';
import { KCefClient } from '../../render/v1/KCefClient';
import type { PageMessenger } from '../../sharedIPC/messenger';
import markPage from '../../testPreolad';

declare const client: PageMessenger;

declare global {
  interface Window {
    /** The client calls it before it leaves the home page, which then hands its storage over. */
    client_localStorage?: () => void;
    /** The top frame's console, which its frames write to. */
    _console?: Console;
  }
}

/**
 * Frames of the page's own origin show the navigator of the frame around them and write to the console of the top
 * frame. Frames of other origins cannot reach these. Their lines are in the log of the pages all the same.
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
    // The frame around this one is of another origin.
  }
}

const COLLECT_EVERY_MS = 2 * 60 * 1000;

write('KCefClient injected', location.href);
// The page's calls carry this id. Frames use their address in its place.
if (window.top === window) window.ele_winId = client.windowId;
else introduceDocument(client);
const api = new KCefClient(client);
window.KCefClient = api;
addRecordPlayer(client);

addEventListener('DOMContentLoaded', () => {
  client.send('crashReport', 'BeforeClass');
});

// Only some engines offer this function.
const { gc } = window;
if (gc) setInterval(() => void gc(), COLLECT_EVERY_MS);

joinFrames();

window.client_localStorage = openHomeStorage(client, api, window.InvokeMethodBody!);

if (client.values.isCoreLayout) markPage(window);
