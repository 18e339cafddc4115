/*
 * Builds the HTML documents of a room window and of the views laid over it, as strings made from
 * the query. Both exported functions choose a title and a body and hand them to `page`, which adds
 * the frame, the style and the script. Query text passes through `plain` before it enters the
 * markup.
 */
import { roomScript, viewScript } from './room/script';
import { roomStyle, viewStyle } from './room/style';

type Query = Record<string, string>;

/** A query's text in a page. */
const plain = (text: string): string => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);

/**
 * The script travels as the source text of its function and is called in the browser, so it cannot
 * use imports or variables from around its definition. `title` and `body` go in as they are:
 * callers escape them first.
 */
const page = (title: string, style: string, body: string, script: () => void): string => `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<title>${title}</title>
<link rel="icon" href="data:,">
<style>${style}</style>
</head>
${body}
<script>(${script.toString()})()</script>
</html>
`;

const stage = `
  <section class="stage"><b>黑板</b><p>新建的画面会叠放在这里。</p></section>`;

/** Course-ware, teacher and talk side by side, as before and after the class. */
const splitStage = `
  <section class="stage split"><div>课件</div><div>老师</div><div>聊天</div></section>`;

/** The page of a room window. */
export function roomPage({ lessonId = '1', ai, page: part }: Query): string {
  const isSplit = part === 'split';
  // The split page wins over `ai`, which counts as set with any non-empty text.
  const kind = isSplit ? '三分屏教室' : ai ? 'AI 教室' : '直播教室';
  const title = `${kind} · ${plain(lessonId)} 号`;
  return page(
    title,
    roomStyle,
    `<body>
  <section class="side">
    <div><h1>${title}</h1><p>课堂时间，加油！</p></div>
    <div>
      <h2>画面</h2>
      <div class="row"><button id="add">新建画面</button><button id="overlay">新建浮层</button></div>
    </div>
    <ul class="views" id="views"></ul>
    <div>
      <h2>教室</h2>
      <div class="row">
        <button id="switch"></button>${isSplit ? '' : '<button id="split">去三分屏</button>'}
        <button id="leave" class="leave">离开教室</button>
      </div>
    </div>
    <h2>消息</h2>
    <ol class="said" id="said"></ol>
  </section>${isSplit ? splitStage : stage}
</body>`,
    roomScript,
  );
}

/** The page of a view that a room lays over itself. */
export const viewPage = ({ name = '', colour = '' }: Query): string =>
  page(
    plain(name),
    viewStyle,
    `<body style="background: ${plain(colour)}">
  <h1>${plain(name)}</h1>
  <p id="heard"></p>
  <button id="answer">回复教室</button>
</body>`,
    viewScript,
  );
