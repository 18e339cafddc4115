import { networkInterfaces } from 'node:os';
import type { HostNetwork } from '../types';

export class Network implements HostNetwork {
  private pretended: boolean | null = null;

  isOnline(): boolean {
    if (this.pretended !== null) return this.pretended;
    return Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal));
  }

  pretend(isOnline: boolean | null): void {
    this.pretended = isOnline;
  }
}
