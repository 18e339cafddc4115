import { lessons } from '@school/class/lesson';
import { homeScript } from './script';
import { style } from './style';

/** Tiles that only fill the page. They cannot be clicked. */
const entries = [
  { title: '我的课程', text: '直播课与回放', icon: 'M4 5h16v11H4zM9 20h6M10 8.5v4l3.5-2z' },
  { title: '课程表', text: '本周上课安排', icon: 'M4 6h16v14H4zM4 10h16M8 3v4M16 3v4' },
  { title: '学习资料', text: '讲义与练习', icon: 'M5 4h9l5 5v11H5zM14 4v5h5M8.5 13h7M8.5 16.5h7' },
  { title: '离线课程', text: '下载后随时看', icon: 'M12 4v10M8 10.5l4 4 4-4M5 19h14' },
  {
    title: '设备检测',
    text: '摄像头、麦克风、网络',
    icon: 'M12 4a3 3 0 0 1 3 3v4a3 3 0 0 1-6 0V7a3 3 0 0 1 3-3M6 11a6 6 0 0 0 12 0M12 17v3',
  },
  { title: '个人中心', text: '账号与设置', icon: 'M12 4a4 4 0 1 1 0 8 4 4 0 0 1 0-8M5 20c0-4 3-6 7-6s7 2 7 6' },
];

/** The buttons that try out the client. The keys are their names in the page's script. */
const tries = {
  上课: { live: '直播课', recorded: '录播课', ai: 'AI 课' },
  教室: { empty: '空教室', split: '三分屏' },
  窗口: { max: '最大化 / 还原', min: '最小化', eyes: '护眼' },
  文件: { pick: '选择文件夹', space: '剩余空间' },
  网络: { network: '是否在线', ping: '测速', offline: '转到离线页' },
  系统: { version: '系统版本', help: '打开网页', quit: '退出' },
};

const tile = ({ title, text, icon }: (typeof entries)[number]): string => `
        <button class="tile" disabled>
          <svg viewBox="0 0 24 24"><path d="${icon}"/></svg>
          <span><b>${title}</b><small>${text}</small></span>
          <i>即将开放</i>
        </button>`;

const row = ([title, buttons]: [string, Record<string, string>]): string => `
        <span>${title}</span>
        <div>${Object.entries(buttons)
          .map(([value, text]) => `<button value="${value}">${text}</button>`)
          .join('')}</div>`;

export const homePage = `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<title>柯瓦尼网校</title>
<link rel="icon" href="data:,">
<style>${style}</style>
</head>
<body>
  <header>
    <svg viewBox="0 0 26 26"><rect width="26" height="26" rx="7" fill="#12715b"/><path d="M7 8c3-1 5 0 6 1.5 1-1.5 3-2.5 6-1.5v10c-3-1-5 0-6 1.5-1-1.5-3-2.5-6-1.5z" fill="#fff"/></svg>
    <b>柯瓦尼网校</b>
    <time id="today"></time>
    <nav>
      <button value="min" aria-label="最小化"><svg viewBox="0 0 14 14"><path d="M1 7h12" /></svg></button>
      <button value="max" aria-label="最大化 / 还原"><svg viewBox="0 0 14 14"><path d="M2 2h10v10H2z" /></svg></button>
      <button value="quit" aria-label="退出"><svg viewBox="0 0 14 14"><path d="M2 2l10 10M12 2L2 12" /></svg></button>
    </nav>
  </header>
  <main>
    <div class="left">
      <section class="hello">
        <div><h1 id="greeting">同学，你好！</h1><p id="wish"></p></div>
        <form id="signIn" hidden>
          <input id="phone" inputmode="numeric" maxlength="11" autocomplete="off" placeholder="手机号" aria-label="手机号">
          <button class="main">登录</button>
          <span id="fault" role="alert"></span>
        </form>
        <button id="signOut" class="plain" hidden>退出登录</button>
      </section>
      <section class="tiles">${entries.map(tile).join('')}
      </section>
    </div>
    <section class="client">
      <h2>试一试客户端</h2>
      <div class="tries">${Object.entries(tries).map(row).join('')}
      </div>
      <h3>客户端的回答</h3>
      <p id="none">点上面的按钮，回答会出现在这里。</p>
      <ol id="answers"></ol>
    </section>
  </main>
  <script>(${homeScript.toString()})(${JSON.stringify(lessons)})</script>
</body>
</html>
`;
