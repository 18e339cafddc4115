// A group of processes that share half a processor core, as if they ran on a slow computer.
import { mkdir, readFile, rmdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** Microseconds of processor time in each tenth of a second. */
const QUOTA = 50_000;

/** Returns where Linux keeps its groups, and how it limits one. */
async function findGroups() {
  const mounts = (await readFile('/proc/mounts', 'utf8')).split('\n').map((line) => line.split(' '));
  const own = await readFile('/proc/self/cgroup', 'utf8');
  const older = mounts.find(([, , type, options]) => type === 'cgroup' && options.split(',').includes('cpu'));
  if (older) return { parent: older[1], limit: ['cpu.cfs_quota_us', `${QUOTA}`] };
  const root = mounts.find(([, , type]) => type === 'cgroup2')?.[1];
  if (!root) throw new Error('this system has no cgroups');
  // A group with processes of its own cannot have further groups below it that are limited.
  const parent = join(root, dirname(/^0::(.*)$/m.exec(own)[1]));
  await writeFile(join(parent, 'cgroup.subtree_control'), '+cpu');
  return { parent, limit: ['cpu.max', `${QUOTA} 100000`] };
}

/** Makes such a group and returns its folder. Fails if this system has no groups, or does not let us make one. */
export async function halfCore() {
  const { parent, limit } = await findGroups();
  const folder = join(parent, `bench-${process.pid}`);
  await mkdir(folder);
  try {
    await writeFile(join(folder, limit[0]), limit[1]);
    return folder;
  } catch (error) {
    await removeGroup(folder);
    throw error;
  }
}

/** Ends all processes of the group. What a killed client or browser leaves behind would slow the next one down. */
export async function emptyGroup(folder) {
  const members = async () => (await readFile(join(folder, 'cgroup.procs'), 'utf8')).split('\n').filter(Boolean);
  for (let pids = await members(); pids.length > 0; pids = await members()) {
    for (const pid of pids) {
      try {
        process.kill(Number(pid), 'SIGKILL');
      } catch {
        // It has ended by itself.
      }
    }
    await pause(50);
  }
}

export async function removeGroup(folder) {
  await emptyGroup(folder);
  await rmdir(folder);
}
