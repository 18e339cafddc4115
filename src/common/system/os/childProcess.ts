// Programs that pages start. The page chooses the program; which pages may ask is checked where their requests arrive.
import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process';
import { messageOf } from '@/utils/errors';

export interface ChildAnswer {
  /** 0 when the program was started, or ended without an error. */
  status: 0 | 1;
  message: string;
}

const failure = (message: string): ChildAnswer => ({ status: 1, message });

/** Nobody reads what the programs write. With a pipe for it, they would stop once the pipe is full. */
const quiet: SpawnOptions = { stdio: 'ignore' };

/** Returns as soon as the start is under way. A later failure is ignored. */
function begin(start: () => ChildProcess): ChildAnswer {
  try {
    start().on('error', () => undefined);
    return { status: 0, message: '' };
  } catch (error) {
    return failure(messageOf(error));
  }
}

export const trySpawn = async (
  command: string,
  args: readonly string[] = [],
  options: SpawnOptions = {},
): Promise<ChildAnswer> => begin(() => spawn(command, args, { ...quiet, ...options }));

/** Gives the whole line to the system's shell. */
export const tryExec = async (commandLine: string): Promise<ChildAnswer> =>
  begin(() => spawn(commandLine, { ...quiet, shell: true }));

/** Waits for the program's end. It kills a program that runs for more than five seconds. */
export function tryExecFile(file: string, _options?: unknown): Promise<ChildAnswer> {
  return new Promise((done) => {
    try {
      const program = spawn(file, quiet);
      const timer = setTimeout(() => program.kill('SIGKILL'), 5000);
      const end = (answer: ChildAnswer): void => {
        clearTimeout(timer);
        done(answer);
      };
      program.on('error', (error) => end(failure(error.message)));
      program.on('exit', (code, signal) =>
        end(code === 0 ? { status: 0, message: '' } : failure(`Command failed: ${file} (${signal ?? code})`)),
      );
    } catch (error) {
      done(failure(messageOf(error)));
    }
  });
}
