// A package can carry a browser of its own, which lies beside the client there.
import { existsSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { SetupError } from './setup.mjs';

const programs = { linux: ['chrome', 'chromium'], win32: ['chrome.exe', 'chromium.exe'] };

/**
 * Checks the browser in a folder. Returns what the package's runtime file has to say about it, and a function that
 * copies it into the client's folder.
 */
export async function ownBrowser(folder, platform) {
  const name = programs[platform].find((program) => existsSync(join(folder, program)));
  if (!name) throw new SetupError(`No browser in ${folder}: it needs a "${programs[platform].join('" or "')}".`);
  const { examine, NoBrowser } = await import(new URL('../dist/client/src/shell/browser/find.js', import.meta.url));
  try {
    examine(join(folder, name));
  } catch (error) {
    if (!(error instanceof NoBrowser)) throw error;
    // The rest of the message is advice for a pupil.
    const [fault] = /^.*"[^:]*/.exec(error.message);
    throw new SetupError(`No browser for the package: ${fault}, or does not start.`);
  }
  return {
    setting: { browser: `../../../../browser/${name}` },
    // Links could lead out of the package.
    copyTo: (client) => cp(folder, join(client, 'browser'), { recursive: true, dereference: true }),
  };
}
