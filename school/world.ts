// The school's pupils, with teachers, courses and lessons. Every service answers from here, so the lesson on the
// timetable is the one that opens, downloads and plays. Times are seconds since 1970, laid around the present.
import dayjs, { type Dayjs } from 'dayjs';
import utc from 'dayjs/plugin/utc';
import { hosts } from './names';
import type { ClassKind } from './pages/class/wire';

export const pupil = {
  uid: 1234,
  phone: '13800001234',
  password: 'xiaoman123',
  /** The last six digits of her ID card's number. */
  idCardTail: '210024',
  nickname: '小满',
  name: '陈小满',
  /** 1 is a boy, 2 a girl. */
  sex: 2,
  birthday: '2017-05-21',
  province: '浙江',
  city: '杭州',
  /** The third year. */
  grade: '13',
  school: '青禾小学',
};

/** Her brother, who uses the same computer and has the same courses. */
export const brother: typeof pupil = {
  ...pupil,
  uid: 4321,
  phone: '13800004321',
  nickname: '小宇',
  name: '陈小宇',
  sex: 1,
  birthday: '2016-02-09',
};

/** The school knows nothing about other pupils. */
export const pupilWith = (uid: number): typeof pupil | undefined => [pupil, brother].find((one) => one.uid === uid);

export const teachers = {
  lin: { id: 501, name: '林老师' },
  su: { id: 502, name: '苏老师' },
  amy: { id: 503, name: 'Amy老师' },
  he: { id: 504, name: '何老师' },
  /** The tutor, who looks after the pupil in every course. */
  tang: { id: 505, name: '唐老师' },
};

export type Teacher = (typeof teachers)[keyof typeof teachers];

export const subjects = { 语文: 1, 数学: 2, 英语: 3, 科学: 4, 美术: 5 };

export interface Course {
  id: number;
  name: string;
  subject: keyof typeof subjects;
  teacher: Teacher;
  tutor: Teacher;
}

const course = (id: number, name: string, subject: Course['subject'], teacher: Teacher): Course => ({
  ...{ id, name, subject, teacher },
  tutor: teachers.tang,
});

export const courses = {
  fractions: course(710, '三年级数学：分数', '数学', teachers.lin),
  thinking: course(720, '数学思维 AI 互动课', '数学', teachers.lin),
  reading: course(730, '三年级语文：童话阅读与写作', '语文', teachers.su),
  english: course(740, '少儿英语：自然拼读', '英语', teachers.amy),
  science: course(750, '小小科学家：身边的水', '科学', teachers.he),
};

export interface Lesson {
  id: number;
  course: Course;
  /** The lesson's place in the course, from 1. */
  index: number;
  name: string;
  start: number;
  stop: number;
  state: 'coming' | 'live' | 'over';
  /**
   * The kind of demo class, or "video" for the player, which needs an entry in `recordings.ts`. A lesson without a room
   * cannot be entered: it is still to come, or has no play-back.
   */
  room?: ClassKind | 'video';
}

/** Days from today and the hour at the school, or "now" for a lesson that is running at this moment. */
type When = [days: number, hour: number] | 'now';
type Plan = [id: number, name: string, when: When, room?: Lesson['room']];

const plans: Record<keyof typeof courses, Plan[]> = {
  fractions: [
    [7101, '认识分数', [-21, 19], 'video'],
    [7102, '比较分数的大小', [-14, 19], 'video'],
    [7103, '同分母分数的加法', [-7, 19], 'recorded'],
    [7002, '分数练习课', [-2, 19], 'recorded'],
    [7001, '再识分数：分月饼', 'now', 'live'],
    [7104, '同分母分数的减法', [3, 19]],
    [7105, '生活中的分数', [7, 19]],
    [7106, '单元复习与闯关', [14, 19]],
  ],
  thinking: [
    [7003, '公平地分一分', [-1, 17], 'ai'],
    [7201, '找规律', [6, 17]],
    [7202, '巧数图形', [13, 17]],
  ],
  reading: [
    [7301, '走进童话王国', [-5, 10]],
    [7302, '会说话的动物', [1, 10]],
    [7303, '给故事换个结尾', [5, 10]],
    [7304, '写一篇自己的童话', [12, 10]],
  ],
  english: [
    [7401, '短元音 a 和 e', [1, 15]],
    [7402, '短元音 i、o 和 u', [4, 15]],
    [7403, '神奇的字母 e', [11, 15]],
  ],
  science: [
    [7501, '水去哪儿了', [-60, 14]],
    [7502, '浮起来，沉下去', [-53, 14]],
    [7503, '造一朵云', [-46, 14]],
  ],
};

export const DAY = 24 * 3600;
const LESSON_LENGTH = 3600;

/**
 * What tests can change: the seconds that the school's clock is ahead, and when lessons begin, by their ids. The class of
 * such a lesson is on from its beginning.
 */
export const changes = { clockAhead: 0, starts: new Map<number, number>() };

export const now = (): number => Math.floor(Date.now() / 1000) + changes.clockAhead;

dayjs.extend(utc);

/** The school is in Shanghai, wherever this machine is. */
const AHEAD_OF_UTC = 8 * 3600;

/** What the school's clocks and calendars show at this time. */
export const atSchool = (seconds: number): Dayjs => dayjs.unix(seconds + AHEAD_OF_UTC).utc();
/** The time at which they show this. */
export const secondsOf = (shown: Dayjs): number => shown.unix() - AHEAD_OF_UTC;

function startOf(when: When): number {
  const shown = atSchool(Date.now() / 1000);
  if (when === 'now') return secondsOf(shown.minute(shown.minute() < 30 ? 0 : 30).startOf('minute'));
  return secondsOf(shown.add(when[0], 'day').hour(when[1]).startOf('hour'));
}

/** Returns the lessons of one course or of all courses, the earliest first. */
export function lessonsOf(one?: Course): Lesson[] {
  const all = Object.entries(courses).flatMap(([key, course]) =>
    plans[key as keyof typeof courses].map(([id, name, when, room], n): Lesson => {
      const changed = changes.starts.get(id);
      const start = changed ?? startOf(when);
      const isLive = changed ? changed <= now() : when === 'now';
      const state = isLive ? 'live' : start < now() ? 'over' : 'coming';
      return { id, course, index: n + 1, name, start, stop: start + LESSON_LENGTH, state, room };
    }),
  );
  return all.filter(({ course }) => !one || course === one).sort((a, b) => a.start - b.start);
}

export const courseById = (id: unknown): Course | undefined =>
  Object.values(courses).find((course) => course.id === Number(id));

export const lessonById = (id: unknown): Lesson | undefined => lessonsOf().find((lesson) => lesson.id === Number(id));

/** From the start of its first lesson to the end of its last. */
export function termOf(course: Course): { start: number; stop: number; isOver: boolean } {
  const lessons = lessonsOf(course);
  return { start: lessons[0].start, stop: lessons.at(-1)!.stop, isOver: lessons.at(-1)!.state === 'over' };
}

/** Returns the address at which a client enters the lesson, or undefined if it has no room. */
export function roomAddress({ id, course, room }: Lesson): string | undefined {
  if (room === 'video') return `https://${hosts.www}/elearning/course/playback?lessonId=${id}&courseId=${course.id}`;
  const marks = room === 'ai' ? '&ai=1&isTeacher=1' : '';
  return room && `https://${hosts.course}/classroom/class/?lessonId=${id}&courseId=${course.id}${marks}`;
}

export interface Material {
  id: number;
  title: string;
  /** A file of the school, or the content of a folder. */
  content: 'handout.pdf' | 'poster.png' | 'sound.mp3' | 'guide.mp4' | Material[];
}

const material = (id: number, title: string, content: Material['content']): Material => ({ id, title, content });

/** The materials of the course on fractions. */
export const materials = {
  before: [
    material(1, '【预习】分数讲义', 'handout.pdf'),
    material(2, '分数小海报', 'poster.png'),
    material(3, '上课前听一听', 'sound.mp3'),
    material(4, '导学视频「折一折」', 'guide.mp4'),
  ],
  after: [
    material(5, '课后拓展', [
      material(6, '一样大的分数', 'poster.png'),
      material(7, '复习资料（选做）', [material(8, '单元复习《分数》', 'handout.pdf')]),
    ]),
  ],
  ofLesson: ({ id, name, state }: Lesson): Material[] =>
    state === 'coming'
      ? []
      : [material(id * 10, `《${name}》讲义`, 'handout.pdf'), material(id * 10 + 1, '板书', 'poster.png')],
};

export const materialsOf = (course: Course): typeof materials =>
  course === courses.fractions ? materials : { before: [], after: [], ofLesson: () => [] };
