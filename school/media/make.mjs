// Makes guide.mp4 and the videos of videos.json, each in its own folder: `node school/media/make.mjs [NAME]`.
// They are committed. You need ffmpeg (with libx264 and librsvg) and the font Noto Sans CJK only to change them.
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const here = import.meta.dirname;
const { frame, courseware, teacher, segmentSeconds, videos } = JSON.parse(readFileSync(join(here, 'videos.json')));

const SLIDE_SECONDS = 10;
const FONT = 'Noto Sans CJK SC';
const [green, sun, ink, board] = ['#17886e', '#ffca62', '#22303c', '#16302a'];

/** The video that introduces a course. It is not a lesson. */
const guide = { title: '课前导学', seconds: 20, courseware: '#fdf3dc', teacher: '#9fd0c1' };

/** The content of each slide: a line of fractions and signs, and a sentence. */
const slides = {
  fractions: [
    ['1/2', '平均分成两份，每份是它的二分之一'],
    ['1/3', '平均分成三份，每份是它的三分之一'],
    ['3/4', '分成四份，取其中的三份'],
    ['5/8', '分母是一共几份，分子是取了几份'],
  ],
  guide: [
    ['1/2', '课前准备：找一张圆形的纸，对折一次'],
    ['1/2 ? 1/4', '再对折一次，每一份有什么变化？'],
  ],
  warmUp: [['1/2 ? 1/4', '想一想：哪一块更大？']],
  comparing: [
    ['1/2 > 1/4', '分的份数越多，每一份越小'],
    ['1/6 < 1/3', '分子相同，分母小的分数大'],
    ['3/5 > 2/5', '分母相同，分子大的分数大'],
    ['2/4 = 1/2', '样子不同，也可以一样大'],
  ],
  review: [['3/8 ? 5/8', '练一练：填上大于号或小于号']],
  adding: [
    ['1/4 + 1/4 = 2/4', '一份加一份，是两份'],
    ['1/5 + 2/5 = 3/5', '分母不变，分子相加'],
    ['2/6 + 3/6 = 5/6', '数一数涂色的部分'],
    ['3/8 + 4/8 = 7/8', '还差一份就满了'],
    ['1/3 + 2/3 = 3/3', '分子和分母相同，就是 1'],
    ['2/7 + 3/7 = 5/7', '你学会了吗？'],
  ],
};

const svg = ({ width, height }, content) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" font-family="${FONT}" text-anchor="middle">${content}</svg>`;
const area = ({ x, y, width, height }, fill) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" fill="${fill}"/>`;
const text = (x, y, size, fill, words) =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${fill}">${words.replace('<', '&lt;')}</text>`;

/** Draws a fraction such as "3/4": a cake with coloured pieces, and the fraction below it. */
function fraction(x, written) {
  const [taken, all] = written.split('/').map(Number);
  const rim = (piece) => {
    const angle = (2 * Math.PI * piece) / all;
    return `${x + 100 * Math.sin(angle)} ${290 - 100 * Math.cos(angle)}`;
  };
  const pieces = Array.from({ length: all }, (_, piece) => {
    const outline = `M${x} 290L${rim(piece)}A100 100 0 0 1 ${rim(piece + 1)}Z`;
    return `<path d="${outline}" fill="${piece < taken ? sun : '#fff'}" stroke="${green}" stroke-width="4" stroke-linejoin="round"/>`;
  });
  const stroke = area({ x: x - 28, y: 468, width: 56, height: 4 }, ink);
  return pieces.join('') + text(x, 456, 46, ink, `${taken}`) + stroke + text(x, 518, 46, ink, `${all}`);
}

function slide(video, [line, sentence], page, pages) {
  const middle = courseware.width / 2;
  const terms = line.split(' ').map((term, index, { length }) => {
    const x = middle + (index - (length - 1) / 2) * 150;
    return term.includes('/') ? fraction(x, term) : text(x, 312, 64, green, term);
  });
  const side = teacher.x + teacher.width / 2;
  return svg(
    frame,
    [
      area({ x: 0, y: 0, ...frame }, board),
      area(courseware, video.courseware),
      area(teacher, video.teacher),
      `<g font-weight="bold">${text(middle, 112, 52, green, video.title)}</g>`,
      ...terms,
      `<rect x="130" y="556" width="700" height="76" rx="38" fill="#fff"/>`,
      text(middle, 606, 32, ink, sentence),
      text(80, 684, 24, green, `${page} / ${pages}`),
      text(side, 460, 32, '#eaf1ee', '柯瓦尼网校'),
      text(side, 504, 22, '#9cc4b8', '三年级数学'),
    ].join(''),
  );
}

const figure = svg(
  { width: 180, height: 200 },
  `<path d="M14 200q4-62 76-62t76 62z" fill="${green}"/><path d="M74 124h32v20q-16 20-32 0z" fill="#f0bd98"/>
  <path d="M34 128q-10-112 56-112t56 112q-56 14-112 0z" fill="#4a3528"/><ellipse cx="90" cy="84" rx="43" ry="48" fill="#fbd5b5"/>
  <path d="M44 76q4-48 48-46t44 46q-30-6-44-28q-16 22-48 28z" fill="#4a3528"/>
  <g fill="${ink}"><circle cx="73" cy="86" r="4"/><circle cx="107" cy="86" r="4"/></g>
  <g fill="#f6b3a4"><circle cx="63" cy="102" r="7"/><circle cx="117" cy="102" r="7"/></g>
  <path d="M78 108q12 12 24 0" fill="none" stroke="#b5543f" stroke-width="3.5" stroke-linecap="round"/>`,
);

function clock({ x, y, width, height }, size, margin) {
  const time = String.raw`%{eif\:t/60\:d\:2}\:%{eif\:mod(t,60)\:d\:2}`;
  return `drawtext=font='${FONT}':text='${time}':fontsize=${size}:fontcolor=${ink}:x=${x + width - margin}-tw:y=${y + height - margin}-th`;
}

/** A soft note each second, up and down a scale of five notes. */
const chime = '0.12*exp(-4*mod(t,1))*min(1,80*mod(t,1))*sin(2*PI*t*392*pow(2,floor(2.4*abs(mod(floor(t)+4,8)-4))/12))';

/** A lesson's video, in segments. */
function segments(name, scratch) {
  const folder = join(here, name);
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder);
  return [
    ['-f', 'hls', '-hls_time', segmentSeconds, '-hls_playlist_type', 'vod'],
    // With their usual extension, "ts", all tools here would take the segments for TypeScript.
    ['-hls_segment_filename', join(folder, '%02d.m2t'), join(scratch, 'list.m3u8')],
  ];
}

/** A single file that can be played while it is loading. */
const wholeFile = (name) => [['-movflags', '+faststart', '-y', join(here, `${name}.mp4`)]];

function make(name, video, scratch) {
  slides[name].forEach((content, index, { length }) =>
    writeFileSync(join(scratch, `${name}-${index}.svg`), slide(video, content, index + 1, length)),
  );
  const picture = [
    `[0]fps=25[slides];[slides][1]overlay=x=${teacher.x + 60}+8*sin(t*1.3):y=${teacher.y + teacher.height}-h:format=rgb`,
    clock(courseware, 36, 36),
    clock(teacher, 20, 12),
    'scale=out_color_matrix=bt709,format=yuv420p',
  ];
  const options = [
    ['-v', 'error'],
    ['-framerate', `1/${SLIDE_SECONDS}`, '-i', join(scratch, `${name}-%d.svg`)],
    ['-i', join(scratch, 'figure.svg')],
    ['-f', 'lavfi', '-i', `aevalsrc='${chime}':s=22050`],
    ['-filter_complex', picture.join(','), '-t', video.seconds],
    ['-c:v', 'libx264', '-preset', 'slow', '-crf', 28, '-g', 25 * segmentSeconds, '-sc_threshold', 0],
    // Without these, each player guesses the colour space, and plain colours look different.
    ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'iec61966-2-1', '-color_range', 'tv'],
    ['-c:a', 'aac', '-b:a', '20k'],
    ...(video === guide ? wholeFile(name) : segments(name, scratch)),
  ];
  execFileSync('ffmpeg', options.flat().map(String), { stdio: 'inherit' });
}

const scratch = mkdtempSync(join(tmpdir(), 'school-videos-'));
try {
  writeFileSync(join(scratch, 'figure.svg'), figure);
  for (const [name, video] of Object.entries({ ...videos, guide })) {
    if (name === (process.argv[2] ?? name)) make(name, video, scratch);
  }
} finally {
  rmSync(scratch, { recursive: true });
}
