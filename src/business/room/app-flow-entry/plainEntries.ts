// @offered: this file.
import { print } from '@/utils/print';
import type { Entry, EntryOwner } from './types';

/** An entry that only logs its arguments. */
class PlainEntry implements Entry<unknown> {
  constructor(readonly appManager: EntryOwner) {
    this.init();
  }

  init(): void {}

  async execute(args: unknown): Promise<boolean> {
    print(this.constructor.name, args);
    return true;
  }
}

export class BaseWindowEntry extends PlainEntry {}
export class StartClassEntry extends PlainEntry {}
