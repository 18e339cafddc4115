import { host, type Menu } from '@/shell';

const menus: readonly Menu[] = [
  {
    label: 'app',
    items: [
      { label: '退出', role: 'quit' },
      { label: '关于', role: 'about' },
    ],
  },
  {
    label: '编辑',
    items: [
      { label: '复制', keys: 'CmdOrCtrl+C', role: 'copy' },
      { label: '粘贴', keys: 'CmdOrCtrl+V', role: 'paste' },
      { label: '剪切', keys: 'CmdOrCtrl+X', role: 'cut' },
      { label: '撤销', keys: 'CmdOrCtrl+Z', role: 'undo' },
      { label: '重做', keys: 'Shift+CmdOrCtrl+Z', role: 'redo' },
      { label: '全选', keys: 'CmdOrCtrl+A', role: 'selectAll' },
    ],
  },
];

/** Sets the menu bar. On macOS, pupils can quit the client and edit texts only with such a menu. */
export const setMenu = (): void => host.menu.set(menus);
