// @offered: this file.
import { host } from '@/shell';
import { print } from '@/utils/print';

/** Records what the browser's engine does for thirty seconds. A developer calls it while looking for a fault. */
export class ContentTracing {
  static async init(): Promise<void> {
    print('追踪数据记录到： ', await host.trace(30_000));
  }
}
