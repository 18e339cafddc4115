/*
 * Holds the overlay requests in the order in which they came. The array sits in a shallow ref, so
 * every change assigns a new array: a push into the old one would not wake Vue's watchers. Readers
 * get copies of the entries from `getValue`, so they cannot change the queue by accident.
 */
import { shallowRef } from 'vue';
import { write } from '@kit/classroom/log';

const TAG = '[CommonUIQueue]';

export interface Entry {
  type: string;
  componentName?: string;
}

/** The requests that this view still shows. Each component name occurs only once. */
export class CommonUIQueue {
  private readonly queue = shallowRef<readonly Entry[]>([]);

  get number(): number {
    return this.queue.value.length;
  }

  add(entry: Entry): void {
    // Entries without a name count as equal too, so a second one is refused while the first is
    // still queued.
    if (this.find(entry.componentName) >= 0) return write(TAG, '[ADD] 添加失败, 已存在', entry);
    this.queue.value = [...this.queue.value, entry];
    write(TAG, '[ADD] 添加成功, 当前添加的是:', entry);
  }

  removeByName(name?: string): Entry | undefined {
    const entry: Entry | undefined = this.queue.value[this.find(name)];
    // Without a match `entry` is undefined, which equals no entry, so all of them stay.
    this.queue.value = this.queue.value.filter((other) => other !== entry);
    write(TAG, entry ? '[REMOVE] 删除成功, 当前删除的是:' : '[REMOVE] 删除失败, 不存在', name);
    return entry;
  }

  removeByType(type: string): void {
    this.queue.value = this.queue.value.filter((entry) => entry.type !== type);
  }

  clear(): void {
    this.queue.value = [];
  }

  find = (name?: string): number => this.queue.value.findIndex(({ componentName }) => componentName === name);
  printf = (): void => write(TAG, '[PRINTF] queue', this.queue.value);
  getValue = (): Entry[] => this.queue.value.map((entry) => ({ ...entry }));
}
