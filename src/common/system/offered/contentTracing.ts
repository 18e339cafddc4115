import { host } from '@/shell';
import { print } from '@/utils/print';

/** For a developer to call where the engine's work is in question. */
export class ContentTracing {
  static async init(): Promise<void> {
    print('追踪数据记录到： ', await host.trace(30_000));
  }
}
