import type { HostWindow } from '@/shell';
import { BvLog } from '@/logger';

/** The ids of a window's views in their order, the lowest first. Hidden views keep their place. */
export class ZIndexManager {
  private ids: number[] = [];

  constructor(private readonly window: HostWindow) {}

  add(id: number, flag = 'add'): void {
    this.ids = [...this.without(id), id];
    this.log(flag);
  }

  add2Top(id: number): void {
    this.add(id, 'add2Top');
  }

  /** @offered */
  add2Bottom(id: number): void {
    this.ids = [id, ...this.without(id)];
    this.log('add2Bottom');
  }

  remove(id: number): void {
    this.ids = this.without(id);
  }

  getAll(): number[] {
    return [...this.ids];
  }

  /** Returns the position from the bottom, or -1 if the id is not in the list. */
  queryIndexOf(id: number): number {
    return this.ids.indexOf(id);
  }

  /** @offered */
  at(position: number): number | undefined {
    return this.ids[position];
  }

  getTop(): number | undefined {
    return this.ids.at(-1);
  }

  getBottom(): number | undefined {
    return this.ids[0];
  }

  /** @offered */
  isTop(id: number): boolean {
    return this.getTop() === id;
  }

  isBottom(id: number): boolean {
    return this.getBottom() === id;
  }

  /** Returns the ids to raise, one after the other, so that this view ends at the bottom. */
  queryAdd2BottomAction(id: number): number[] {
    return this.ids.includes(id) ? this.without(id) : [id, ...this.ids];
  }

  /** Returns the ids of all visible views, those of other services included. */
  getBWBVID(): number[] {
    return this.window.views().map(({ page }) => page.id);
  }

  private without(id: number): number[] {
    return this.ids.filter((other) => other !== id);
  }

  private log(flag: string): void {
    const [all, shown] = [this.ids.join(','), this.getBWBVID().join(',')];
    BvLog.info(`action=${flag} 当前容器层级: 底部 < ${all} < 顶部 , 当前容器: ${shown}`);
  }
}
