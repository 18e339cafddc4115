import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { registryValues, systemProgram } from '@/shell/system/windows';
import type { Registry, RegistryValue } from './registry';

const execute = promisify(execFile);

/** Runs the system's registry program; answers what it prints. */
const runReg = async (args: string[]): Promise<Buffer> =>
  (await execute(systemProgram('reg.exe'), args, { encoding: 'buffer', windowsHide: true })).stdout;

/** Exit code of a question for something that is not there. */
const MISSING = 1;

/** The registry of the current user. */
export class WindowsRegistry implements Registry {
  constructor(private readonly run = runReg) {}

  async read(path: string, name: string): Promise<string | number | undefined> {
    let output: Buffer;
    try {
      output = await this.run(['query', path, '/v', name]);
    } catch (error) {
      if ((error as { code?: unknown }).code === MISSING) return undefined;
      throw error;
    }
    const [found] = registryValues(output);
    return found && (/^REG_[DQ]WORD$/.test(found.type) ? Number(found.data) : found.data);
  }

  async write(path: string, values: Record<string, RegistryValue>): Promise<void> {
    for (const [name, { value, type }] of Object.entries(values)) {
      await this.run(['add', path, '/v', name, '/t', type, '/d', String(value), '/f']);
    }
  }
}
