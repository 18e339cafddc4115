import { steps } from '@/business/setup/steps';
import { GoClassRoomLog } from '@/logger';
import type { Entry, EntryOwner } from './types';

/** Enters a class: [id of the asking window, address or options], or the options alone. */
export class GoClassRoomEntry implements Entry<readonly unknown[]> {
  constructor(readonly appManager: EntryOwner) {}

  async execute(args: readonly unknown[]): Promise<boolean> {
    if (args.length === 0) {
      GoClassRoomLog.error('goClassroomAction args empty!!!');
      return false;
    }
    GoClassRoomLog.info('goClassroomAction', args);
    return steps.enterClass(args);
  }
}
