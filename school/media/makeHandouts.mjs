// Makes handout.pdf and poster.png: `node school/media/makeHandouts.mjs [BROWSER]`. They are committed. You need the
// font Noto Sans CJK only to change them.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const browser = process.argv[2] ?? 'chromium';

const style = `
  @page { size: A4; margin: 0 }
  body { margin: 0; font: 22px/1.9 'Noto Sans CJK SC'; color: #22303c }
  section { padding: 56px 72px; break-after: page }
  h1 { margin: 0; border-bottom: 4px solid #ffca62; color: #17886e; font-weight: normal }
  .cakes { display: flex; justify-content: space-around; margin: 40px 0; font-size: 32px; text-align: center }
  svg { display: block; width: 170px }`;

/**
 * Draws a cake of equal slices around the centre of the view box, with the first `taken` ones
 * coloured. `rim(n)` gives the point after n slices, clockwise from the top: with four parts,
 * `rim(0)` is about 0,-48 and `rim(1)` about 48,0. The pair turns into "x,y" inside the path. The
 * arc is drawn as the short way round, so `parts` must be at least 2.
 */
function cake([taken, parts]) {
  const rim = (n) => [Math.sin, (turn) => -Math.cos(turn)].map((of) => 48 * of((2 * Math.PI * n) / parts));
  const piece = (_, n) =>
    `<path d="M0 0L${rim(n)}A48 48 0 0 1 ${rim(n + 1)}z" fill="${n < taken ? '#ffca62' : '#fff'}"/>`;
  const pieces = Array.from({ length: parts }, piece).join('');
  return `<div><svg viewBox="-50 -50 100 100" stroke="#17886e" stroke-linejoin="round">${pieces}</svg>${taken}/${parts}</div>`;
}

/**
 * `fractions` is split at single spaces. Joining the lines with `<p>` is enough, because HTML
 * closes a paragraph where the next one begins.
 */
function page(title, fractions, ...lines) {
  const cakes = fractions.split(' ').map((fraction) => cake(fraction.split('/').map(Number)));
  return `<section><h1>${title}</h1><div class="cakes">${cakes.join('')}</div><p>${lines.join('<p>')}</section>`;
}

const handout = [
  page(
    '一、认识分数',
    '1/2 1/3 1/4',
    '把一个月饼平均分成两份，每份是它的二分之一。',
    '分母是一共几份，分子是取了几份。',
  ),
  page('二、比较大小', '1/4 1/6 1/8', '分的份数越多，每一份越小。', '想一想：哪一块月饼最大？'),
  page('三、加一加', '1/5 2/5 3/5', '分母不变，分子相加。', '练一练：2/7 + 3/7 = （ ）'),
];
const poster = page('分数小海报', '1/2 2/4 3/6 4/8', '样子不同，也可以一样大：它们都是半个月饼。');

const folder = mkdtempSync(join(tmpdir(), 'handouts-'));

/**
 * Both calls write the same page.html and use the same browser profile. This works because
 * `execFileSync` waits for the browser to quit before the next call overwrites the page.
 */
function make(content, ...switches) {
  const source = join(folder, 'page.html');
  writeFileSync(source, `<!doctype html><meta charset="utf-8"><title>分数</title><style>${style}</style>${content}`);
  // Chromium does not start as root with its sandbox on. `getuid` does not exist on Windows, hence
  // the optional call.
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  execFileSync(browser, ['--headless', `--user-data-dir=${folder}`, ...asRoot, ...switches, source], { stdio: 'pipe' });
}

try {
  make(handout.join(''), '--no-pdf-header-footer', `--print-to-pdf=${join(import.meta.dirname, 'handout.pdf')}`);
  make(
    poster,
    '--window-size=1000,600',
    '--hide-scrollbars',
    `--screenshot=${join(import.meta.dirname, 'poster.png')}`,
  );
} finally {
  rmSync(folder, { recursive: true });
}
