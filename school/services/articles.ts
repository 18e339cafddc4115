// The legal pages, and the pages behind banners, entrances and works: a title, some paragraphs and often a picture.
import { escape } from 'lodash-es';
import type { Answer } from '../answers';
import { hosts } from '../names';
import { picture } from './pictures';
import type { Route } from './route';

/**
 * Stands inside each page, so that a page needs no second request for its looks. It is inserted
 * without escaping, unlike the texts.
 */
const style = `
  body { margin: 0; background: #f4f7f6; color: #22303c;
    font: 16px/1.9 'Noto Sans CJK SC', 'Microsoft YaHei', 'PingFang SC', sans-serif }
  div { max-width: 640px; margin: 0 auto; padding: 32px 28px }
  img { width: 100%; border-radius: 16px }
  h1 { margin: 12px 0; font-size: 26px; color: #12715b }
  ::-webkit-scrollbar { width: 8px; background: #f4f7f6 }
  ::-webkit-scrollbar-thumb { border-radius: 4px; background: #d5e1dd }`;

/**
 * Builds a complete page around the given texts. Title, paragraphs and image address are escaped,
 * so markup in them would appear as plain text: "<b>" is shown as it is written. Without an image
 * the heading comes first. The empty `data:` icon keeps browsers from asking the host for a
 * favicon.
 */
export const articlePage = (title: string, paragraphs: readonly string[], image?: string): Answer => ({
  body: `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><link rel="icon" href="data:,">
    <title>${escape(title)}</title><style>${style}</style>
    <div>${image ? `<img src="${escape(image)}" alt="">` : ''}<h1>${escape(title)}</h1>
    ${paragraphs.map((text) => `<p>${escape(text)}</p>`).join('')}</div></html>`,
});

/**
 * These pages are built once, when the module is loaded. Each key is both the last part of the
 * page's path and a name that `articleAddress` accepts.
 */
const pages = {
  fractions: articlePage(
    '分数，原来这么好玩',
    ['一块月饼，四个人，怎样分才公平？林老师带你从切月饼开始认识分数。', '今天就有一节直播课，到「学习」里找找看吧。'],
    picture('banners', 'fractions'),
  ),
  space: articlePage(
    '小小创作家招募中',
    [
      '这个月的主题是「太空旅行」。动画、游戏、故事都可以。',
      '把作品交给辅导老师，就有机会出现在首页的「学生作品」里。',
    ],
    picture('banners', 'space'),
  ),
  reading: articlePage(
    '每天读一个童话',
    ['每天十五分钟，读完讲给家里人听。', '坚持二十一天，苏老师会送你一枚阅读勋章。'],
    picture('banners', 'reading'),
  ),
  blocks: articlePage(
    '图形化创作',
    ['像搭积木一样写程序：先选一个角色，再告诉它怎么动。', '今天的小任务：让小猫走十步，然后说一声「你好」。'],
    picture('covers', 'cat'),
  ),
  code: articlePage(
    '代码创作',
    ['几行代码，就能让画笔自己画画。', '今天的小任务：画一片花瓣，转三十度，重复十二次。'],
    picture('covers', 'pattern'),
  ),
  contest: articlePage(
    '赛考平台',
    ['训练场每周更新十道题，实战营每月举行一次。', '想参加的同学，请告诉辅导老师。'],
    picture('covers', 'robot'),
  ),
  practice: articlePage(
    '每日一练',
    ['坐直，双手放在键盘中间一排，两根食指找到 F 和 J 上的小凸起。', '每天练习五分钟，先求准，再求快。'],
    picture('covers', 'rainbow'),
  ),
  help: articlePage(
    '客服中心',
    [
      '进不了教室？先点右上角的刷新，再试一次。',
      '错过了直播？课后可以在「学习」里看回放。',
      '还有别的问题，请到「我的」里的「意见反馈」告诉我们。',
    ],
    picture('covers', 'garden'),
  ),
};

/**
 * Only keys of `pages` are accepted, so a link to an article that does not exist fails to compile.
 * The path must stay the same as that of the routes in `articles`.
 */
export const articleAddress = (name: keyof typeof pages): string => `https://${hosts.www}/article/${name}`;

/** The legal pages that the about page shows. */
const agreements = {
  userService: ['用户服务协议', '账号仅供学生本人使用。课程、课件和回放用于学习，请不要转发或录制。'],
  userPrivacy: ['用户隐私政策', '我们只收集上课所需的信息：手机号、学习记录，以及排查故障用的设备信息。'],
  childPrivacy: ['儿童用户隐私政策', '未满十四周岁的同学，请和爸爸妈妈一起阅读，并在他们同意后使用。'],
  qualification: ['资质证照公示', '学校的办学许可和老师的教师资格在这里公示。'],
};

/**
 * Two groups on two hosts: articles under `/article/` on `www`, legal pages under `/agreements/`
 * on `static`. Paths are plain strings made from the keys, so a new entry in either table gets its
 * route without further changes.
 */
export const articles: readonly Route[] = [
  ...Object.entries(pages).map(([name, page]) => ({
    host: hosts.www,
    method: 'GET',
    path: `/article/${name}`,
    // Every request gets the same object, so whoever handles an answer must not change it.
    answer: () => page,
  })),
  ...Object.entries(agreements).map(([name, [title, text]]) => ({
    host: hosts.static,
    method: 'GET',
    path: `/agreements/${name}`,
    // Unlike the articles, a legal page is put together on each request, from its own text and a
    // closing paragraph that all of them share.
    answer: () => articlePage(title, [text, '柯瓦尼网校是一所演示用的学校，本页不是正式文本。']),
  })),
];
