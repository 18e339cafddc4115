// `homeScript` runs in the page. It is sent there as text, so it cannot use anything from outside the function.

interface Client {
  invokeMethod(name: string, ...args: unknown[]): void;
  addEventListener(name: string, callback: (payload: unknown) => void): void;
  FileManager: new () => Record<string, (options: object, answered: (reply: unknown) => void) => void>;
}

interface User {
  uid: number;
  name: string;
}

export function homeScript(lessons: Record<string, number>): void {
  const client = (window as { KCefClient?: Client }).KCefClient;
  const element = <Kind extends HTMLElement>(id: string): Kind => document.getElementById(id) as Kind;
  let user: User | null = null;

  const greet = (): void => {
    const now = new Date();
    const part = now.getHours() < 12 ? '早上好' : now.getHours() < 18 ? '下午好' : '晚上好';
    element('greeting').textContent = `${user?.name ?? '同学'}，${part}！`;
    element('today').textContent = now.toLocaleDateString('zh-CN', { month: 'long', day: 'numeric', weekday: 'long' });
    element('wish').textContent = user ? '欢迎回来，今天也要好好学习。' : '登录后可以看到你的课程。';
    // The client's offline page reads the name here.
    if (user) localStorage.setItem('userName', user.name);
    else localStorage.removeItem('userName');
    element('signIn').hidden = Boolean(user);
    element('signOut').hidden = !user;
  };

  // Lists the client's replies, the latest first.
  const tell = (name: string, payload: unknown): void => {
    const entry = document.createElement('li');
    const [title, time, text] = ['b', 'time', 'span'].map((kind) => document.createElement(kind));
    title.textContent = name;
    time.textContent = new Date().toLocaleTimeString('zh-CN', { hour12: false });
    const json = JSON.stringify(payload) ?? '';
    text.textContent = json.length > 300 ? `${json.slice(0, 300)}…` : json;
    entry.append(time, title, text);
    element('answers').prepend(entry);
    element('none').hidden = true;
    while (element('answers').children.length > 50) element('answers').lastElementChild?.remove();
  };

  const ask = async (
    path: string,
    fields?: Record<string, string>,
  ): Promise<{ errNo: number; errMsg?: string; data: User }> => {
    const answer = await fetch(path, fields && { method: 'POST', body: new URLSearchParams(fields) });
    return (await answer.json()) as never;
  };

  element('signIn').addEventListener('submit', (event) => {
    event.preventDefault();
    const phone = element<HTMLInputElement>('phone').value.trim();
    void ask('/passport/login', { phone }).then(({ errNo, errMsg = '', data }) => {
      element('fault').textContent = errMsg;
      if (errNo !== 0) return;
      user = data;
      greet();
      // The page cannot read the cookie, so the client takes it from the browser.
      client?.invokeMethod('Login', phone, String(data.uid), '');
    });
  });

  element('signOut').addEventListener('click', () => {
    void ask('/passport/logout', {}).then(() => {
      user = null;
      greet();
      client?.invokeMethod('LogOut');
    });
  });

  const files = client && new client.FileManager();
  let eyeCare = 0;
  const enter = (page: string): void => {
    const room = `${location.origin.replace('//www.', '//course.')}/classroom/${page}&courseId=1`;
    client?.invokeMethod('GoClassRoom', JSON.stringify({ enter: room }));
  };
  const tries: Record<string, () => void> = {
    live: () => enter(`class/?lessonId=${lessons.live}`),
    recorded: () => enter(`class/?lessonId=${lessons.recorded}`),
    ai: () => enter(`class/?lessonId=${lessons.ai}&ai=1&isTeacher=1`),
    empty: () => enter('room?lessonId=1'),
    // These pages can only be reached from a live room.
    split: () => enter('room?lessonId=1&then=split'),
    eyes: () => client?.invokeMethod('EyeproMode', (eyeCare = 1 - eyeCare), 0, 202, 239, 209),
    version: () => client?.invokeMethod('getOSVersion'),
    network: () => client?.invokeMethod('IsNetWorkAlive'),
    max: () => client?.invokeMethod('Max'),
    min: () => client?.invokeMethod('Mini'),
    ping: () => client?.invokeMethod('pingCheck'),
    offline: () => client?.invokeMethod('offline', 'offline'),
    help: () => client?.invokeMethod('OpenUrl', `${location.origin}/help`),
    pick: () => files?.openDir({ type: 'screenShot', path: '' }, (reply) => tell('openDir', reply)),
    space: () => files?.checkDiskSpace({ type: 'screenShot', path: '/' }, (reply) => tell('checkDiskSpace', reply)),
    quit: () => client?.invokeMethod('ExitStudentInfo'),
  };
  for (const button of document.querySelectorAll<HTMLButtonElement>('.tries button, header button')) {
    button.disabled = !client;
    button.addEventListener('click', () => tries[button.value]());
  }
  const replies = [
    'RetMax',
    'RetMini',
    'RetOSVersion',
    'RetIsNetWorkAlive',
    'RetPingCheck',
    'RetOpenUrl',
    'SystemInfo',
    'OnExitVideoShow',
  ];
  for (const name of replies) client?.addEventListener(name, (payload) => tell(name, payload));
  if (!client) element('none').textContent = '这个页面在普通浏览器里打开了。请用客户端打开。';

  void ask('/passport/user').then(({ errNo, data }) => {
    if (errNo === 0) user = data;
    greet();
  });
}
