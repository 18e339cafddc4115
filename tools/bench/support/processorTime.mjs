import { readFile, readdir } from 'node:fs/promises';

/** A process and all below it, each with the milliseconds of processor time that it has used. */
export async function processTree(root) {
  const pids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  const all = await Promise.all(
    pids.map(async (pid) => {
      const fields = (await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '')).replace(/^.*\) /s, '').split(' ');
      return { pid: Number(pid), parent: Number(fields[1]), ms: (Number(fields[11]) + Number(fields[12])) * 10 };
    }),
  );
  const withChildren = (one) => [one, ...all.filter(({ parent }) => parent === one.pid).flatMap(withChildren)];
  return withChildren(all.find(({ pid }) => pid === root));
}

/** Milliseconds of processor time that a process and all below it have used. */
export const processorTime = async (root) => (await processTree(root)).reduce((total, { ms }) => total + ms, 0);
