// Programs that pages start. What is started is the page's choice; who may ask is settled where the calls come in.
import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process';
import { messageOf } from '@/utils/errors';

export interface ChildAnswer {
  /** 0 when it was started, or ended without an error. */
  status: 0 | 1;
  message: string;
}

const failure = (message: string): ChildAnswer => ({ status: 1, message });

/** Nobody reads what the programs write: with a pipe for it they would stand still once it is full. */
const quiet: SpawnOptions = { stdio: 'ignore' };

/** Answers as soon as the start is under way; what happens afterwards is nobody's matter. */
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

/** The whole line goes to the system's shell. */
export const tryExec = async (commandLine: string): Promise<ChildAnswer> =>
  begin(() => spawn(commandLine, { ...quiet, shell: true }));

/** Waits for the program's end, and ends it after five seconds. */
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
