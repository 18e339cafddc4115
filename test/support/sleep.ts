// Lets a client sleep as it does with its machine: it and its browser stand still, and the clock goes on.
import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { Client } from './client';

function withChildren(pid: number): number[] {
  const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').split(' ').filter(Boolean);
  return [pid, ...children.flatMap((child) => withChildren(Number(child)))];
}

export async function sleeps({ pid }: Client, ms: number): Promise<void> {
  const all = withChildren(pid);
  for (const one of all) process.kill(one, 'SIGSTOP');
  await pause(ms);
  for (const one of all.reverse()) process.kill(one, 'SIGCONT');
}
