// Lets the processes of a client stand still while the clock goes on.
import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { Client } from './client';

function withChildren(pid: number): number[] {
  const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').split(' ').filter(Boolean);
  return [pid, ...children.flatMap((child) => withChildren(Number(child)))];
}

async function standStill(pids: number[], ms: number): Promise<void> {
  for (const one of pids) process.kill(one, 'SIGSTOP');
  await pause(ms);
  for (const one of pids.reverse()) process.kill(one, 'SIGCONT');
}

/** The client and its browser sleep, as they do with their machine. */
export const sleeps = ({ pid }: Client, ms: number): Promise<void> => standStill(withChildren(pid), ms);

/** Another program keeps the machine so busy that the browser gets nothing done. */
export const browserStalls = ({ pid }: Client, ms: number): Promise<void> => standStill(withChildren(pid).slice(1), ms);
