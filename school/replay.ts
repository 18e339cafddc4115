// The chat and the questions of the recorded lessons, which players show beside the video. An answer card only shows
// labels, so the teacher asks the question itself in the chat.
import { recordings } from './recordings';

export interface Said {
  /** Seconds into the lesson's video. */
  second: number;
  who: keyof typeof speakers;
  text: string;
}

export interface AskedQuestion {
  /** Seconds into the lesson's video. The question closes at `to`. */
  from: number;
  to: number;
  labels: string;
  right: string;
  isMultiple?: boolean;
  /** Whether the pupil's answer in class was wrong. */
  wasWrong?: boolean;
  coins: number;
}

/** The names of the speakers and of their portraits. */
export const speakers = {
  lin: { name: '林老师', portrait: 'lin' },
  pupil: { name: '小满', portrait: 'pupil' },
  yu: { name: '小雨', portrait: 'girl' },
  le: { name: '乐乐', portrait: 'boy' },
} as const;

interface Replay {
  chat: Said[];
  questions: AskedQuestion[];
}

const says = (second: number, who: Said['who'], text: string): Said => ({ second, who, text });

const fractions: Replay = {
  chat: [
    says(1, 'lin', '同学们好！今天我们来认识分数。'),
    says(2, 'yu', '林老师好！'),
    says(4, 'lin', '选一选：月饼平均分成两份，每份是它的几分之几？A 二分之一，B 三分之一，C 四分之一'),
    says(9, 'le', '这个我会！'),
    says(14, 'lin', '是二分之一，选 A。'),
    says(17, 'yu', '那分成三份，就是三分之一'),
    says(21, 'pupil', '四分之三是不是比一半多？'),
    says(23, 'lin', '问得好！再选一选，四分之三是什么意思？A 一共四份，B 取其中三份，C 一共三份。答案不止一个哦'),
    says(33, 'lin', 'A 和 B 都对：分母是一共几份，分子是取了几份。'),
    says(37, 'le', '明白啦，谢谢老师！'),
  ],
  questions: [
    { from: 5, to: 14, labels: 'A,B,C', right: 'A', coins: 2 },
    { from: 24, to: 33, labels: 'A,B,C', right: 'A,B', isMultiple: true, wasWrong: true, coins: 3 },
  ],
};

const comparing: Replay = {
  chat: [
    says(1, 'lin', '上次认识了分数，今天来比一比大小。'),
    says(3, 'le', '四分之一比二分之一大，因为 4 比 2 大！'),
    says(6, 'lin', '看看图：分的份数越多，每一份越小。'),
    says(8, 'le', '啊，原来是反过来的'),
    says(11, 'lin', '选一选，哪个大？A 六分之一，B 三分之一，C 一样大'),
    says(22, 'lin', '分子相同，分母小的分数大，选 B。'),
    says(26, 'pupil', '五分之三有三份，所以比五分之二大'),
    says(33, 'yu', '四分之二和二分之一一样大！'),
    says(37, 'lin', '小雨看得真仔细！下课后再练一练。'),
  ],
  questions: [{ from: 12, to: 22, labels: 'A,B,C', right: 'B', coins: 2 }],
};

const adding: Replay = {
  chat: [
    says(2, 'lin', '一份加一份是几份？数一数涂色的部分。'),
    says(5, 'yu', '两份！'),
    says(14, 'lin', '分母不变，只把分子相加。'),
    says(27, 'pupil', '六分之二加六分之三是六分之五'),
    says(44, 'le', '三分之三不就是一整个吗？'),
    says(47, 'lin', '对，分子和分母相同，就是 1。'),
    says(57, 'yu', '林老师再见～'),
  ],
  questions: [],
};

/** By lesson id. */
export const replays: Partial<Record<number, Replay>> = {
  [recordings.single.lessonId]: fractions,
  [recordings.threeSplit.lessonId]: comparing,
  [recordings.mixedRoom.lessonId]: adding,
};
