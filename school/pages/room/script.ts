// Run in the pages: they are sent as text, so they use nothing from outside their own braces.

type Call = (...args: unknown[]) => Promise<unknown>;

interface Client {
  bvManager: Record<'createBrowserView' | 'destroyBrowserView' | 'setTopBrowserView' | 'setBrowserViewStatus', Call>;
  invokeMethod: Record<
    'goClassRoom' | 'exitClassRoom' | 'pageSwitch' | 'registerEnterRoomFlowConfig' | 'registerEnterRoomPageConfig',
    Call
  >;
  invokeEmitOn: {
    emit(name: string, data: unknown, target: string): void;
    on(name: string, callback: (data: { from: string; text: string }) => void): void;
  };
}

export function roomScript(): void {
  const client = (window as { ZI2Dodeve?: Client }).ZI2Dodeve;
  const query = new URLSearchParams(location.search);
  const element = <Kind extends HTMLElement>(id: string): Kind => document.getElementById(id) as Kind;
  const address = (change: Record<string, string>): string => {
    const url = new URL(location.href);
    url.searchParams.delete('then');
    for (const [key, value] of Object.entries(change)) url.searchParams.set(key, value);
    return url.href;
  };

  const say = (text: string): void => {
    const line = document.createElement('li');
    line.textContent = text;
    element('said').prepend(line);
  };

  const button = (text: string, action: () => void): HTMLButtonElement => {
    const made = document.createElement('button');
    made.textContent = text;
    made.addEventListener('click', action);
    return made;
  };

  const colours = ['#f2a65a', '#7cc6e8', '#e88fb0', '#a6d672', '#c6a5f0', '#f0d264'];
  let count = 0;

  /** Each view lies a little further to the right and lower than the one before. */
  const add = async (type?: string): Promise<void> => {
    const index = count++;
    const name = `${type ? '浮层' : '画面'} ${index + 1}`;
    const colour = colours[index % colours.length];
    const step = (index % 6) * 54;
    const bounding = { x: 356 + step, y: 48 + step, width: 420, height: 260 };
    const url = new URL('/classroom/view', location.href);
    url.search = new URLSearchParams({ name, colour }).toString();
    await client?.bvManager.createBrowserView({ name, url: url.href, bounding, type });

    const entry = document.createElement('li');
    const title = document.createElement('b');
    const row = document.createElement('div');
    title.textContent = name;
    row.className = 'row';
    entry.style.setProperty('--colour', colour);
    let isHidden = false;
    const hide = button('隐藏', () => {
      isHidden = !isHidden;
      hide.textContent = isHidden ? '显示' : '隐藏';
      void client?.bvManager.setBrowserViewStatus({ name, status: isHidden ? 'hide' : 'show' });
    });
    row.append(
      button('置顶', () => void client?.bvManager.setTopBrowserView({ name })),
      hide,
      button('打招呼', () => client?.invokeEmitOn.emit('say', { from: '教室', text: '你好！' }, name)),
      button('关闭', () => {
        void client?.bvManager.destroyBrowserView({ name });
        entry.remove();
      }),
    );
    entry.append(title, row);
    element('views').append(entry);
  };

  /** The way into the next pages is told to the client, which then leads there. */
  const goOn = async (): Promise<void> => {
    await client?.invokeMethod.registerEnterRoomFlowConfig(['init', 'roomContainer']);
    await client?.invokeMethod.registerEnterRoomPageConfig({
      init: address({}),
      roomContainer: address({ page: 'split' }),
    });
    await client?.invokeMethod.pageSwitch('init', '', { isSanLive: true });
  };

  const other = query.get('lessonId') === '2' ? '1' : '2';
  const actions: Record<string, () => void> = {
    add: () => void add(),
    overlay: () => void add('UIBV'),
    switch: () =>
      void client?.invokeMethod.goClassRoom(
        JSON.stringify({ enter: address({ lessonId: other, page: '' }), switchRoom: true }),
      ),
    split: () => void goOn(),
    leave: () => void client?.invokeMethod.exitClassRoom(),
  };
  for (const [id, action] of Object.entries(actions)) {
    const one = document.getElementById(id) as HTMLButtonElement | null;
    if (!one) continue;
    one.disabled = !client;
    one.addEventListener('click', action);
  }
  element('switch').textContent = `换到 ${other} 号教室`;
  client?.invokeEmitOn.on('say', ({ from, text }) => say(`${from}：${text}`));
  say(client ? '欢迎来到教室。' : '这个页面在普通浏览器里打开了。请用客户端打开。');
  if (query.get('then') === 'split') void goOn();
}

export function viewScript(): void {
  const client = (window as { ZI2Dodeve?: Client }).ZI2Dodeve;
  const name = new URLSearchParams(location.search).get('name') ?? '';
  client?.invokeEmitOn.on('say', ({ from, text }) => {
    document.getElementById('heard')!.textContent = `${from}说：${text}`;
  });
  document.getElementById('answer')!.addEventListener('click', () => {
    client?.invokeEmitOn.emit('say', { from: name, text: '收到！' }, 'parent');
  });
}
