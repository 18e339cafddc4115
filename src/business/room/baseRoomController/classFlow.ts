import { Port } from '@/utils/port';
import type { ExitRequest } from '../app-flow-entry/types';

/** The application manager opens and closes rooms. Rooms call it back through this port. */
interface ClassFlow {
  /** Asks for the exit from a room. */
  exitRoom(request: ExitRequest): void;
  /** The class goes on in another window, and counts as entered again. */
  classGoesOn(): void;
}

export const classFlow = new Port<ClassFlow>('class flow');
