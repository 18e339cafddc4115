import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { Emitter } from '../events';
import type { HostPower, PowerEvents } from '../types';

/** Power and lock events of the system, and the display kept awake during a class. */
export class Power extends Emitter<PowerEvents> implements HostPower {
  private last = 0;
  private readonly blockers = new Map<number, ChildProcess | null>();

  constructor(private readonly isHeadless: () => boolean) {
    super();
  }

  preventSleep(): number {
    const id = ++this.last;
    this.blockers.set(id, this.isHeadless() ? null : this.inhibit());
    return id;
  }

  allowSleep(id: number): void {
    this.blockers.get(id)?.kill();
    this.blockers.delete(id);
  }

  held = (): number[] => [...this.blockers.keys()];

  private inhibit(): ChildProcess | null {
    if (process.platform !== 'linux') return null;
    // The process ends with its own standard input, so a killed client leaves none behind.
    const child = spawn('systemd-inhibit', ['--what=idle', '--who=client', '--why=class', 'cat'], {
      stdio: ['pipe', 'ignore', 'ignore'],
    });
    child.on('error', () => {});
    child.unref();
    return child;
  }
}
