import type { HostMenu, Menu } from '../types';

/** The menu bar is the browser's, and has these commands and keys already. So the client's menus are only noted. */
export class MenuBar implements HostMenu {
  current: readonly Menu[] = [];

  set(menus: readonly Menu[]): void {
    this.current = menus;
  }
}
