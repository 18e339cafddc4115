import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { powerShell } from './windows';

const run = promisify(execFile);

/** Fails if the person does not allow the installer to change the computer. The Explorer would not report that. */
const WINDOWS = 'Start-Process -FilePath $env:INSTALLER';

/** Returns true once the system has confirmed that the installer runs. */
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
