// The class test on fractions. Its texts are markup, like those from an editor.
import { picture } from '../services/pictures';

export interface TestQuestion {
  tid: number;
  topicType: number;
  subjectTypeName: string;
  title: string;
  /**
   * Each entry of `choose` equals the `select` of a right option: a letter, not a position.
   */
  question: { questionoptions: { select: string; content: string }[]; choose: string[] };
  analysis: string;
  pointList: { title: string }[];
}

/**
 * A group has no options of its own. `numberedQuestions` tells it from a single question by its
 * `subquestionlist`, so a `TestQuestion` must not get a field of that name.
 */
export interface TestGroup {
  tid: number;
  hasquestionList: true;
  topicType: number;
  subjectTypeName: string;
  title: string;
  subquestionlist: (TestQuestion & { littleTid: string })[];
}

const kinds = { 1: '单选题', 2: '多选题', 14: '填空题', 20: '阅读题' } as const;
type Kind = keyof typeof kinds;

/**
 * Options get their letters by place, so a question can have four at most.
 */
const LABELS = 'ABCD';

/**
 * `right` is split into its characters, so it has to be written without separators: 'ABD' becomes
 * ['A', 'B', 'D'].
 */
function question(
  tid: number,
  topicType: Kind,
  title: string,
  contents: string[],
  right: string,
  analysis: string,
  point: string,
): TestQuestion {
  return {
    tid,
    topicType,
    subjectTypeName: kinds[topicType],
    title,
    question: { questionoptions: contents.map((content, n) => ({ select: LABELS[n], content })), choose: [...right] },
    analysis,
    pointList: [{ title: point }],
  };
}

type Part = [title: string, contents: string[], right: string, analysis: string];

/**
 * The parts share the group's kind, point and `tid`. Only `littleTid`, counted from 1, tells them
 * apart: the parts of 107 are 107_1 to 107_3.
 */
const group = (tid: number, topicType: Kind, title: string, point: string, parts: Part[]): TestGroup => ({
  tid,
  hasquestionList: true,
  topicType,
  subjectTypeName: kinds[topicType],
  title,
  subquestionlist: parts.map(([words, contents, right, analysis], n) => ({
    ...question(tid, topicType, words, contents, right, analysis, point),
    littleTid: `${tid}_${n + 1}`,
  })),
});

const cake = (name: Parameters<typeof picture<'cakes'>>[1]): string =>
  `<img src="${picture('cakes', name)}" alt="" width="84">`;

export const paper: readonly (TestQuestion | TestGroup)[] = [
  question(
    101,
    1,
    '哪个月饼涂色的部分是<b>四分之三</b>？',
    [cake('1-3'), cake('3-4'), cake('3-8')],
    'B',
    '平均分成 4 份，涂了其中的 3 份。',
    '认识几分之几',
  ),
  question(
    102,
    1,
    '一个月饼平均分成 8 份，吃了 3 份，还剩几分之几？',
    ['3/8', '5/8', '8/5', '1/5'],
    'B',
    `8 份去掉 3 份，还有 5 份。${cake('5-8')}`,
    '同分母分数的减法',
  ),
  question(103, 1, '下面哪个分数最大？', ['1/8', '1/4', '1/3', '1/2'], 'D', '分的份数越多，每份越小。', '比较分数'),
  question(
    104,
    2,
    '哪些分数和 1/2 <b>一样大</b>？',
    ['2/4', '3/6', '2/3', '4/8'],
    'ABD',
    '分子都是分母的一半。',
    '比较分数',
  ),
  question(
    105,
    2,
    '关于分数，哪些说法是对的？',
    ['分母是平均分成的份数', '分子越大，分数就越大', '分子和分母相同，分数就是 1', '把东西分开，就得到分数'],
    'AC',
    '要先平均分；比较大小时，分子和分母都要看。',
    '认识几分之几',
  ),
  group(
    106,
    20,
    `<p>中秋节的晚上，小雨一家坐在院子里赏月。妈妈端来一个大月饼，平均切成了 8 块。爸爸吃了 1 块，妈妈吃了 1 块，
小雨最喜欢豆沙馅，一口气吃了 2 块。</p><p>这时候，乐乐来敲门了。小雨说：“快来，我们把剩下的月饼分一半给你！”
乐乐高兴地坐了下来，也尝到了香甜的月饼。月亮又大又圆，好像也在看着他们笑。</p><p>吃完月饼，大家一起猜灯谜、唱歌，
一直玩到很晚。</p>`,
    '分数的应用',
    [
      ['小雨吃了这个月饼的几分之几？', ['1/8', '2/8', '4/8'], 'B', '8 块里的 2 块。'],
      ['乐乐分到了几块月饼？', ['1 块', '2 块', '4 块'], 'B', '还剩 4 块，一半是 2 块。'],
    ],
  ),
  group(107, 14, '读分数 3/5 时，先读（ 1 ），再读（ 2 ），写成汉字是（ 3 ）。', '分数的读法', [
    ['', ['分子', '分母'], 'B', '从下往上读。'],
    ['', ['分子', '分母'], 'A', '从下往上读。'],
    ['', ['五分之三', '三分之五'], 'A', '五分之三：五份里的三份。'],
  ]),
  question(
    108,
    1,
    '把一条 1 米长的彩带平均分成 10 段，<b>每段</b>长多少米？',
    ['1/10 米', '10 米', '1 米'],
    'A',
    '1 米的十分之一。',
    '分数的应用',
  ),
];

/**
 * A group gives way to its parts and a single question stays as it is, in the order of the paper.
 * So 8 entries become 11 questions: 106_1 is at index 5, and 108 at index 10. A group's own title
 * is not copied to its parts, so the story of 106 can only be found in `paper`.
 */
export const numberedQuestions = paper.flatMap((one) => ('subquestionlist' in one ? one.subquestionlist : one));
