// The computer's system in the words of the update service.
import { askHost } from '../conf';

/** What the client tells of the computer. */
export interface SystemRecord {
  SystemInfo?: unknown;
}

async function checkSystemIsXP(): Promise<boolean> {
  const { versionCode = '' } = await askHost('getOSVersion', 'RetOSVersion');
  const [major, minor = 0] = versionCode.split('.').map(Number);
  return versionCode !== '' && (major < 5 || (major === 5 && minor <= 2));
}

/** Empty when nothing is known of the computer. */
export async function getOsVersion(record?: SystemRecord): Promise<string> {
  const isXP = await checkSystemIsXP();
  if (!record?.SystemInfo) return '';
  const text = JSON.stringify(record.SystemInfo);
  if (isXP && /windows\s*xp/i.test(text)) return 'winxp';
  const version = ['7', '8', '10'].find((one) => new RegExp(`windows\\s*${one}`, 'i').test(text));
  return `win${version ?? '7'}`;
}
