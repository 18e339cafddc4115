/** What the home page announces; each opens with its service. */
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

/**
 * Builds the markup of one tile from an entry. The three values go into the string unescaped, so
 * an entry must not hold characters that mean something in HTML: a double quote in `icon`, for
 * example, would end the `d` attribute early. The path is drawn on a 24 by 24 grid, and the page's
 * style only strokes it, so an icon has to work as an outline. With `border-box` sizing, the 46 px
 * square less 10 px of padding on each side leaves 26 px for the drawing.
 */
const tile = ({ title, text, icon }: (typeof entries)[number]): string => `
    <button disabled>
      <svg viewBox="0 0 24 24"><path d="${icon}"/></svg>
      <span><b>${title}</b><small>${text}</small></span>
      <i>即将开放</i>
    </button>`;

/**
 * The string is put together once, when the module loads, so it holds nothing that depends on the
 * day or the pupil. The greeting and the date are filled in by the script at the end of the body,
 * which runs in the browser on the machine's own clock, after the elements it looks up have been
 * parsed. Hour 11 still gives 早上好, 12 gives 下午好 and 18 gives 晚上好; the text is not renewed while
 * the page stays open. That script sits inside a template literal, so it joins its text with `+`:
 * a backtick or a dollar placeholder would be taken by this module instead.
 */
export const homePage = `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<title>柯瓦尼网校</title>
<link rel="icon" href="data:,">
<style>
  * { box-sizing: border-box; margin: 0; }
  html { height: 100%; font: 15px/1.6 "Noto Sans CJK SC", "Microsoft YaHei", "PingFang SC", sans-serif; color: #22303c; }
  body { min-height: 100%; display: flex; flex-direction: column; background: #f4f7f6; user-select: none; }
  /* The window has no frame: it is moved by this bar. Its right end belongs to the window's buttons. */
  header { app-region: drag; display: flex; align-items: center; gap: 10px; height: 52px; padding: 0 120px 0 28px; }
  header svg { width: 26px; height: 26px; }
  header b { font-size: 16px; letter-spacing: .06em; }
  main { flex: 1; width: 100%; max-width: 1120px; margin: 0 auto; padding: 12px 28px 28px; display: flex; flex-direction: column; gap: 22px; }
  .hello { padding: 34px 36px; border-radius: 16px; background: #12715b; color: #fff; display: flex; justify-content: space-between; align-items: end; gap: 24px; }
  h1 { font-size: 30px; line-height: 1.35; font-weight: 700; }
  .hello p { margin-top: 6px; color: #cfe8df; }
  time { white-space: nowrap; color: #cfe8df; }
  .tiles { flex: 1; display: grid; grid-template-columns: repeat(auto-fit, minmax(270px, 1fr)); grid-auto-rows: minmax(110px, 1fr); gap: 16px; max-height: 460px; }
  button { position: relative; display: flex; align-items: center; gap: 16px; padding: 0 22px; text-align: left; font: inherit; color: inherit; background: #fff; border: 1px solid #e0e8e5; border-radius: 14px; }
  button svg { flex: none; width: 46px; height: 46px; padding: 10px; border-radius: 12px; background: #e6f2ee; fill: none; stroke: #12715b; stroke-width: 1.6; stroke-linecap: round; stroke-linejoin: round; }
  button b, button small { display: block; }
  button b { font-size: 17px; }
  button small { font-size: 13px; color: #667782; }
  button i { position: absolute; top: 12px; right: 14px; font-size: 12px; font-style: normal; color: #8a6a1f; }
</style>
</head>
<body>
  <header>
    <svg viewBox="0 0 26 26"><rect width="26" height="26" rx="7" fill="#12715b"/><path d="M7 8c3-1 5 0 6 1.5 1-1.5 3-2.500 6-1.5v10c-3-1-5 0-6 1.5-1-1.5-3-2.500-6-1.5z" fill="#fff"/></svg>
    <b>柯瓦尼网校</b>
  </header>
  <main>
    <section class="hello">
      <div><h1 id="greeting">同学，你好！</h1><p>欢迎回来，今天也要好好学习。</p></div>
      <time id="today"></time>
    </section>
    <section class="tiles">${entries.map(tile).join('')}
    </section>
  </main>
  <script>
    const now = new Date();
    const part = now.getHours() < 12 ? '早上好' : now.getHours() < 18 ? '下午好' : '晚上好';
    document.getElementById('greeting').textContent = '同学，' + part + '！';
    document.getElementById('today').textContent = now.toLocaleDateString('zh-CN', { month: 'long', day: 'numeric', weekday: 'long' });
  </script>
</body>
</html>
`;
