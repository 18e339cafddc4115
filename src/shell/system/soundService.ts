// Notices when the sound service of Linux has restarted. The browser would not find the new one by itself.
import { execFile, spawn } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';
import type { Pipe } from '../browser/pipe';

const EVERY_MS = 1000;

/** Ends with the service, and also when its own standard input ends: a killed client leaves nothing behind. */
const SCRIPT = `exec 3<&0
  pactl subscribe > /dev/null & service=$!
  { read -r _ <&3; kill $service; } & client=$!
  wait $service
  kill $client`;

/** Resolves when the service has ended. */
function whenGone(): Promise<void> {
  const child = spawn('sh', ['-c', SCRIPT], { stdio: ['pipe', 'ignore', 'ignore'] });
  for (const part of [child, child.stdin as Socket]) part.unref();
  return new Promise((done) => {
    child.once('error', () => done());
    child.once('exit', () => done());
  });
}

/** Calls `returned` each time when the service is there again. A machine without one is left alone. */
export function watchSoundService(returned: () => void, isHeadless: boolean): void {
  if (process.platform !== 'linux' || isHeadless) return;
  let hasBeenThere = false;
  const look = (): void => {
    execFile('pactl', ['info'], { timeout: 5000 }, (error) => {
      if (error) return void (hasBeenThere && setTimeout(look, EVERY_MS).unref());
      if (hasBeenThere) returned();
      hasBeenThere = true;
      void whenGone().then(look);
    }).unref();
  };
  look();
}

/** Ends the browser's process for sound. The browser starts a new one as soon as a page wants to be heard. */
export async function renewSound(pipe: Pipe): Promise<void> {
  const { processInfo } = await pipe.send('SystemInfo.getProcessInfo');
  for (const { id } of processInfo) {
    const command = await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '');
    if (command.includes('audio.mojom.AudioService')) process.kill(id);
  }
}
