// The first page: banners, entrances and the pupils' works. It needs no login.
import type { Answer, SchoolRequest } from '../answers';
import { hosts } from '../names';
import { articleAddress, articlePage } from './articles';
import { given } from './envelope';
import { formFields } from './form';
import { picture } from './pictures';
import type { Route } from './route';

/**
 * The name picks both the icon and the article, so it must exist in both places.
 */
const creation = (type: number, title: string, name: 'blocks' | 'code') => ({
  ...{ type, title },
  icon: picture('icons', name),
  link: articleAddress(name),
});

/**
 * Each name picks a banner's image and its article, and its position gives the id: fractions is 1,
 * space 2, reading 3.
 */
const entrances = {
  banner: {
    bannerList: (['fractions', 'space', 'reading'] as const).map((name, n) => ({
      bannerId: n + 1,
      imgUrl: picture('banners', name),
      jumpUrl: articleAddress(name),
    })),
  },
  expand: {
    creationCenter: {
      title: '创作中心',
      subTitle: '把想法变成作品',
      buttonList: [creation(1, '图形化', 'blocks'), creation(2, '写代码', 'code')],
    },
    contest: { title: '赛考平台', subTitle: '训练场 实战营', link: articleAddress('contest') },
    fingering: { title: '语法练习', subTitle: '每日一练 提升手速', link: articleAddress('practice'), screenType: 1 },
  },
};

const [BLOCKS, CODE] = [40, 41];

/**
 * The id is the position plus one, from 1 for voyage to 8 for forest. Clients send ids back, so
 * moving a row changes which work an id means. `as const` keeps the names literal, which lets
 * `picture` check them against its albums.
 */
const works = (
  [
    ['voyage', '飞向火星', BLOCKS, '乐乐', 'boy', '按空格键点火，躲开陨石，飞到火星去。'],
    ['sea', '海底捉迷藏', BLOCKS, '朵朵', 'girl', '小丑鱼藏在水草后面，你能找到它吗？'],
    ['cat', '小猫钓鱼', BLOCKS, '小满', 'pupil', '一分钟里，看小猫能接住几条鱼。'],
    ['pattern', '会开花的画笔', CODE, '子航', 'boy', '只用一个循环，画出十二片花瓣。'],
    ['garden', '我的小花园', BLOCKS, '安安', 'girl', '点一下就浇一次水，花会慢慢长高。'],
    ['robot', '口算机器人', CODE, '天天', 'boy', '它出题，你来答，答对了它会跳舞。'],
    ['rainbow', '雨后彩虹', CODE, '果果', 'girl', '一圈比一圈小，就成了一道彩虹。'],
    ['forest', '种一片森林', BLOCKS, '小满', 'pupil', '每答对一道题，就种下一棵树。'],
  ] as const
).map(([name, title, subjectId, author, face, about], n) => ({
  path: `/works/${name}`,
  page: articlePage(title, [`作者：${author}`, about], picture('covers', name)),
  entry: {
    user: { name: author, avatar: picture('portraits', face) },
    work: {
      ...{ practiceId: n + 1, title, subjectId },
      coverImgUrl: picture('covers', name),
      jumpUrl: `https://${hosts.www}/works/${name}`,
    },
  },
}));

const BATCH = 4;

/** Answers with a batch that contains none of the works that the page already shows. */
function workList(request: SchoolRequest): Answer {
  // A missing field turns into the id 0, which no work has, so nothing is left out.
  const shown = (formFields(request).practiceIds ?? '').split(',').map(Number);
  // Filters before it cuts; the other way round, works already shown would use up places in the
  // batch. With 1,2,3,4 shown, the batch is 5 to 8. With all eight shown it is empty, which is
  // still a normal answer.
  const batch = works.filter(({ entry }) => !shown.includes(entry.work.practiceId)).slice(0, BATCH);
  // `practiceIds` has the comma-separated form that the request uses, so a client can send it back
  // unchanged.
  return given({
    workList: batch.map(({ entry }) => entry),
    practiceIds: batch.map(({ entry }) => entry.work.practiceId).join(),
  });
}

export const program: readonly Route[] = [
  { method: 'POST', path: '/literacy/main/expandentrance', answer: () => given(entrances) },
  { method: 'POST', path: '/literacy/main/worklist', answer: workList },
  ...works.map(({ path, page }) => ({ host: hosts.www, method: 'GET', path, answer: () => page })),
];
