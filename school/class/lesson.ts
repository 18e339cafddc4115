// The one lesson that the demo school gives: its slides, its question, and what happens when.
import { type ClassKind, type Question, type Signal, Signals, type Slide } from '../pages/class/wire';

export const lessons: Record<ClassKind, number> = { live: 7001, recorded: 7002, ai: 7003 };

/** Numbers of the resource packages. */
export const tids = { slides: 1, question: 2 };

const cakes = (...all: [taken: number, parts: number][]) => all.map(([taken, parts]) => ({ taken, parts }));

export const slides: Slide[] = [
  { title: '认识分数', text: '一整个月饼，用 1 来表示。', cakes: cakes([1, 1]) },
  { title: '分给两个人', text: '平均分成 2 份，每份是它的二分之一。', cakes: cakes([1, 2]) },
  { title: '分给更多的人', text: '分的份数越多，每一份就越小。', cakes: cakes([1, 2], [1, 3], [1, 4]) },
  { title: '分子和分母', text: '分母：一共分成几份。分子：取了其中几份。', cakes: cakes([2, 3], [3, 8]) },
  { title: '一样多吗？', text: '写法不同，大小可以相同。', cakes: cakes([1, 2], [2, 4], [4, 8]) },
  { title: '今天学会了', text: '先平均分，再数一数取了几份。', cakes: cakes([1, 2], [3, 4], [5, 6]) },
];

export const question: Question = {
  text: '哪个月饼涂色的部分是四分之三？',
  choices: cakes([1, 3], [3, 4], [3, 8]),
  right: 1,
  why: '平均分成 4 份，涂了其中的 3 份。',
};

type Step = [seconds: number, sig_no: number, data?: Partial<Signal['data']>];

const says = (seconds: number, text: string): Step => [seconds, Signals.speech, { text }];
const writes = (seconds: number, from: string, text: string): Step => [seconds, Signals.chat, { from, text }];
const turns = (seconds: number, page: number): Step => [seconds, Signals.slide, { tid: tids.slides, page }];

/** The pupil is in the first group. */
export const groups = ['星星队', '月亮队', '太阳队', '彩虹队'].map((groupName, n) => ({ groupId: n + 1, groupName }));

function scores(seconds: number, all: number[], isFinish = 0): Step {
  const groupInfo = groups.map((group, n) => ({ ...group, score: all[n], totalScore: 100 }));
  return [seconds, Signals.energy, { groupInfo, isFinish }];
}

/** No two steps happen in the same second. The clock stops while the teacher waits for an answer or a photo. */
const steps: Step[] = [
  turns(0, 1),
  says(1, '同学们好！今天我们来分月饼，认识一种新的数。'),
  writes(4, '小雨', '林老师好！'),
  writes(6, '乐乐', '我最喜欢豆沙馅的'),
  says(9, '只有一个月饼，两个人都想吃，怎么分才公平？'),
  writes(13, '小雨', '从中间切开，一人一半'),
  turns(17, 2),
  says(18, '对，要平均分。这一半，就叫作二分之一。'),
  says(26, '如果又来了一位、两位小朋友呢？'),
  turns(31, 3),
  says(32, '分成三份是三分之一，分成四份是四分之一。'),
  writes(38, '乐乐', '人越多，我吃到的越少！'),
  says(41, '乐乐发现了规律：分的份数越多，每份越小。'),
  turns(48, 4),
  says(49, '横线下面的数叫分母，上面的数叫分子。'),
  says(57, '分成 8 份，取走 3 份，就是八分之三。'),
  writes(61, '安安', '先读分母，再读分子'),
  says(66, '现在轮到你了，请选一选！'),
  [69, Signals.question, { tid: tids.question }],
  says(70, '一共 4 份，涂了 3 份，所以是 B。'),
  writes(72, '安安', '我也选好啦'),
  [76, Signals.questionClosed],
  scores(77, [40, 45, 30, 25]),
  turns(78, 5),
  says(79, '再看看这三个月饼，涂色的部分一样多吗？'),
  // Late enough not to cover the result of the question, even if the pupil has answered at the last moment.
  [83, Signals.praise, { text: '刚才认真思考，真棒！' }],
  writes(85, '小雨', '都是半个！'),
  scores(86, [60, 55, 45, 45]),
  says(89, '没错，二分之一、四分之二、八分之四一样大。'),
  says(93, '请在纸上画一画，二分之一是什么样子？'),
  [96, Signals.photo, { text: '把你画的二分之一放进镜头里' }],
  [97, Signals.photoClosed],
  turns(98, 6),
  says(99, '记住两步：先平均分，再数一数取了几份。'),
  scores(103, [90, 80, 80, 65], 1),
  says(108, '回家找一找，还有什么东西可以用分数表示。'),
  writes(113, '乐乐', '披萨！还有西瓜！'),
  says(118, '今天就到这里，同学们再见！'),
  writes(120, '小雨', '老师再见～'),
  [123, Signals.over],
];

/** Signals that need a teacher and classmates. Recordings do not contain them. */
export const liveOnly: number[] = [Signals.praise, Signals.energy, Signals.photo, Signals.photoClosed];

export const script: readonly Signal[] = steps.map(([seconds, sig_no, data], n) => ({
  sig_no,
  data: { interactId: n + 1, traceId: `step-${n + 1}`, at: seconds * 1000, ...data },
}));
