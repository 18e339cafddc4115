import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Runs a program of the system without a shell, and returns what it prints. `env` is added to the client's own. */
export type CommandRunner = (program: string, args: string[], env?: Record<string, string>) => Promise<string>;

const execute = promisify(execFile);

export const runCommand: CommandRunner = async (program, args, env) => {
  // The client reads the output, so it must not be translated.
  const options = { env: { ...process.env, LC_ALL: 'C', ...env }, timeout: 10_000, windowsHide: true };
  return (await execute(program, args, options)).stdout;
};
