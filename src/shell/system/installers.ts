import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { powerShell } from './windows';

const run = promisify(execFile);

/** Fails when the person does not let the installer change the computer; the Explorer would keep that to itself. */
const WINDOWS = 'Start-Process -FilePath $env:INSTALLER';

/** True once the system has said that the installer runs. */
export async function runInstaller(path: string): Promise<boolean> {
  try {
    if (process.platform === 'darwin') await run('open', [path]);
    else if (process.platform === 'win32') {
      const env = { ...process.env, INSTALLER: path };
      await run(...powerShell(WINDOWS), { env, windowsHide: true });
    } else return false;
    return true;
  } catch {
    return false;
  }
}
