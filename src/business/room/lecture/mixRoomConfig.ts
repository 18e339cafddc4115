import type { LectureConfig, LectureOptions } from './types';

type CourseConfig = Readonly<Record<string, { type?: unknown } | undefined>>;

/** What the switches of a course say of its lecture; a missing switch turns nothing on. The page's options win. */
export function translateConfig(options: LectureOptions): LectureConfig {
  const typeOf = (name: string): unknown => (options.courseConfig as CourseConfig | undefined)?.[name]?.type;
  const isREPLAY = typeOf('container_conf') === 0;
  return {
    enableSocketChannel6: typeOf('signo_lcs_channel') === 1,
    enableLocalSignalPlayer: typeOf('signo_local_source') === 1,
    isLBP: typeOf('has_lesson_status') === 0 && !isREPLAY,
    isLIVE: typeOf('teacher_streamconf') === 0 && !isREPLAY,
    isREPLAY,
    isPlayBack: Number(isREPLAY),
    isAI: false,
    ...options,
  };
}
