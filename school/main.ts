// Runs the demo school on its own. It prints one line of JSON, {port, runtimeFile, pupil}, and serves until it is stopped.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSchool } from './server';
import { pupil } from './world';

const school = await startSchool({
  record: false,
  // The standard output is for the program that has started the school.
  onText: ({ phone, code }) => console.error(`Text message to ${phone}: your code is ${code}.`),
});
const folder = await mkdtemp(join(tmpdir(), 'demo-school-'));
const runtimeFile = await school.runtimeFile(folder);

let isEnding = false;
async function end(): Promise<void> {
  if (isEnding) return;
  isEnding = true;
  await school.close();
  await rm(folder, { recursive: true, force: true });
  process.exit(0);
}

process.on('SIGTERM', () => void end());
if (process.connected) {
  // The school was started together with a client, which still needs it while it quits after Ctrl-C or with its
  // terminal.
  for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => undefined);
  process.on('disconnect', () => void end());
} else {
  process.on('SIGINT', () => void end());
}

process.stdout.write(`${JSON.stringify({ port: school.port, runtimeFile, pupil })}\n`);
