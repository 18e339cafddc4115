import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { powerShell } from '@/shell/system/windows';
import { isMac, isWindows } from '@/utils/platform';

/** Runs one of the commands that set the system clock, and returns what the command printed. */
export interface ClockRunner {
  run(command: string): Promise<string>;
}

const execute = promisify(execFile);

/** Windows asks the pupil for administrator rights. A refusal is an error. */
const windowsRunner: ClockRunner = {
  async run(command) {
    const [program, ...args] = command.split(' ');
    // If the date does not fit the system's format, the program asks again in its hidden window. Empty input ends it.
    const given = `${args.join(' ')} <nul`;
    const start = `$p = Start-Process ${program} -ArgumentList '${given}' -Verb RunAs -WindowStyle Hidden -Wait -PassThru; exit $p.ExitCode`;
    return (await execute(...powerShell(start), { windowsHide: true })).stdout;
  },
};

const macRunner: ClockRunner = {
  async run(command) {
    const [program, ...args] = command.split(' ');
    // With "-n", sudo fails instead of asking for a password: there is no terminal in which to type it.
    return (await execute(program, ['-n', ...args])).stdout;
  },
};

/** Records the commands and runs none. It throws, so that the caller knows that the clock has not been set. */
export class ClockRecord implements ClockRunner {
  readonly commands: string[] = [];

  async run(command: string): Promise<string> {
    this.commands.push(command);
    throw new Error(`the clock of this system is not set by the client: ${command}`);
  }
}

export const clockRunner: ClockRunner = isWindows ? windowsRunner : isMac ? macRunner : new ClockRecord();
