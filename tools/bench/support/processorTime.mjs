import { readFile, readdir } from 'node:fs/promises';

/** Milliseconds that a process and all below it have used. */
export async function processorTime(root) {
  const pids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  const all = await Promise.all(
    pids.map(async (pid) => {
      const fields = (await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '')).replace(/^.*\) /s, '').split(' ');
      return { pid: Number(pid), parent: Number(fields[1]), ms: (Number(fields[11]) + Number(fields[12])) * 10 };
    }),
  );
  const sum = ({ pid, ms }) => all.filter(({ parent }) => parent === pid).reduce((total, one) => total + sum(one), ms);
  return sum(all.find(({ pid }) => pid === root));
}
