/*
 * Ranks the levels a line can have, recognises them in unknown values, and decides whether a line
 * is severe enough for a threshold.
 */
import { LogLevel } from '@/enum/logger';

/** Levels of lines, in order of rising severity. */
const lineLevels = [
  LogLevel.TRACE,
  LogLevel.DEBUG,
  LogLevel.INFO,
  LogLevel.WARN,
  LogLevel.ERROR,
  LogLevel.FATAL,
  LogLevel.MARK,
] as const;
export type LineLevel = (typeof lineLevels)[number];

export const isLineLevel = (value: unknown): value is LineLevel => lineLevels.includes(value as LineLevel);

export type Threshold = typeof LogLevel.ALL | typeof LogLevel.INFO;

/**
 * With INFO (index 2), WARN (3) passes and DEBUG (1) does not.
 */
export const passes = (level: LineLevel, threshold: Threshold) =>
  threshold === LogLevel.ALL || lineLevels.indexOf(level) >= lineLevels.indexOf(threshold);
