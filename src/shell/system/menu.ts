import type { HostMenu, Menu } from '../types';

/** The menu bar is the browser's, and has these roles with their keys already: what the client asks for is only kept. */
export class MenuBar implements HostMenu {
  current: readonly Menu[] = [];

  set(menus: readonly Menu[]): void {
    this.current = menus;
  }
}
