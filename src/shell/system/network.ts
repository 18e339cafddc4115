import { networkInterfaces } from 'node:os';
import type { HostNetwork } from '../types';

export class Network implements HostNetwork {
  private pretended: boolean | null = null;

  isOnline(): boolean {
    if (this.pretended !== null) return this.pretended;
    return Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal));
  }

  /** For tests: from now on `isOnline` returns this value; null looks at the machine again. */
  pretend(isOnline: boolean | null): void {
    this.pretended = isOnline;
  }
}
