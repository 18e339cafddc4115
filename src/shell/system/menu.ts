import type { HostMenu, Menu } from '../types';

/** The menu bar is the browser's, and it has these commands and keys already. So there is nothing to do. */
export class MenuBar implements HostMenu {
  set(_menus: readonly Menu[]): void {}
}
