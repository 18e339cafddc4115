// The control channel: commands as lines of JSON on the standard input, answers and events on the standard output.
// Tests drive the client with it. It is open only if the command line asks for it, and nothing else can reach it.
import { createInterface } from 'node:readline';
import { browserHost } from '@/shell/host';
import { commands } from './commands';
import { lineOf } from './line';

const write = (message: object): void => void process.stdout.write(lineOf(message));

/** Tells the program that drives the client that something has happened. */
export const tell = (event: string, details: object = {}): void => write({ event, ...details });

export function openControl(): void {
  browserHost.remote.onFault((fault) => tell('page-fault', { fault }));
  const lines = createInterface({ input: process.stdin });
  lines.on('line', (line) => {
    const { id, do: name, ...args } = JSON.parse(line) as { id: number; do: string } & Record<string, unknown>;
    const command = commands[name];
    Promise.resolve()
      .then(() => {
        if (!command) throw new Error(`no command "${name}"`);
        return command(args);
      })
      .then(
        (result) => write({ id, ok: true, result: result ?? null }),
        (error: Error) => write({ id, ok: false, error: error.message }),
      );
  });
  // The program that drove the client has ended.
  lines.on('close', () => process.exit(0));
}
