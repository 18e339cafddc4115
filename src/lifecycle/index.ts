// @offered: this file.
import { LifeCycleTask } from './task';

/** The phases of the pupil's day. Each phase runs the tasks that were added under its name. */
export class StudentLifeCycle {
  constructor(readonly tasks = new LifeCycleTask()) {}

  startup = (): Promise<void> => this.tasks.execute('startup').catch((error) => console.error('start error', error));
  startupCompleted = (): Promise<void> => this.tasks.execute('startupCompleted');
  beforeClass = (): Promise<void> => this.tasks.execute('beforeClass');
  enterClassroom = (): Promise<void> => this.tasks.execute('enterClassroom');
  inClass = (): Promise<void> => this.tasks.execute('inClass');
  endClass = (): Promise<void> => this.tasks.execute('endClass');
}

export default new StudentLifeCycle();
