import { keepRecord } from './records';

export interface Detection {
  /** -1: one performance record now. -2: a step in the life of a window or view. Otherwise regular records begin. */
  loop?: number;
  extendData?: Record<string, unknown>;
}

/** Records for the school's log collection. */
export const UpLoad = {
  startDetection: (parame: Detection = {}): void => keepRecord('UpLoad.startDetection', parame),
  /** Ends the regular records. */
  closeDetection: (): void => keepRecord('UpLoad.closeDetection'),
  /** What a page has measured. */
  healthLog: (feData: unknown): void => keepRecord('UpLoad.healthLog', feData),
  /** The pupil, the lesson or the course is another one now. */
  updateUser: (): void => keepRecord('UpLoad.updateUser'),
};
