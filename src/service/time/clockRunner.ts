import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { powerShell } from '@/shell/system/windows';
import { isMac, isWindows } from '@/utils/platform';

/** Runs one of the commands that set the system clock, and answers what it printed. */
export interface ClockRunner {
  run(command: string): Promise<string>;
}

const execute = promisify(execFile);

/** The system asks the pupil for the rights of an administrator; a refusal is an error. */
const windowsRunner: ClockRunner = {
  async run(command) {
    const [program, ...args] = command.split(' ');
    // For a date that does not fit the system's own form, the program would ask again, where nobody sees it.
    const given = `${args.join(' ')} <nul`;
    const start = `$p = Start-Process ${program} -ArgumentList '${given}' -Verb RunAs -WindowStyle Hidden -Wait -PassThru; exit $p.ExitCode`;
    return (await execute(...powerShell(start), { windowsHide: true })).stdout;
  },
};

const macRunner: ClockRunner = {
  async run(command) {
    const [program, ...args] = command.split(' ');
    // There is no terminal in which a password could be typed.
    return (await execute(program, ['-n', ...args])).stdout;
  },
};

/** Keeps what it was asked for and runs nothing. The clock stays as it is, and the caller has to know that. */
export class ClockRecord implements ClockRunner {
  readonly commands: string[] = [];

  async run(command: string): Promise<string> {
    this.commands.push(command);
    throw new Error(`the clock of this system is not set by the client: ${command}`);
  }
}

export const clockRunner: ClockRunner = isWindows ? windowsRunner : isMac ? macRunner : new ClockRecord();
