import { Port } from '@/utils/port';
import type { ExitRequest } from '../app-flow-entry/types';

/** The application manager opens and closes rooms; this is what a room tells it in return. */
interface ClassFlow {
  /** Hands a way out of the room to the entry that leaves classes. */
  exitRoom(request: ExitRequest): void;
  /** The class goes on in another window: it counts as entered again. */
  classGoesOn(): void;
}

export const classFlow = new Port<ClassFlow>('class flow');
