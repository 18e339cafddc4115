import { isObject } from '@/utils/kinds';
import { getUrlparams } from '@/utils/url';

/** The options with which a page enters a class of the second generation. Rooms may read further fields. */
export interface ClassOption extends Record<string, unknown> {
  /** Address of the room. Its query names the lesson. */
  enter: string;
  /** The lesson is stored on disk. */
  offline?: boolean;
  /** This room replaces the room of the asking page. */
  switchRoom?: boolean;
  /** The pages of a room in which the client itself changes the pages. */
  initUrl?: string;
  downUrl?: string;
  roomUrl?: string;
}

/** Facts about a class that its address contains. */
export interface ClassFacts {
  lessonId?: string;
  courseId?: string;
  ai?: string;
  isTeacher?: string;
}

export interface ClassRequest {
  /** The id of the window that asks. */
  requester: unknown;
  /** A record for rooms of the second generation, a plain address for those of the first. */
  option: ClassOption | string;
  /** The lesson is stored on disk. */
  isLocal: boolean;
  facts: ClassFacts;
}

function optionOf(given: unknown): ClassOption | string {
  let value = given;
  if (typeof given === 'string') {
    try {
      value = JSON.parse(given);
    } catch {
      return given;
    }
  }
  if (!isObject(value)) return String(given);
  const { enter, initUrl } = value;
  const address = enter || (isLedByClient(value) && initUrl);
  return { ...value, enter: typeof address === 'string' ? address : '' };
}

/** Returns whether the client itself changes the pages of the room. Such a room begins with `initUrl`. */
export const isLedByClient = ({ initUrl, downUrl, roomUrl }: Partial<ClassOption>): boolean =>
  Boolean(initUrl && downUrl && roomUrl);

/** Returns whether the address is that of a player for a stored lesson, whose playlist it names. */
export const isLocalAddress = (address: string): boolean => address.includes('.m3u8');

/** Takes the arguments of an entry: the id of the asking window and the option, or the option alone. */
export function parseArgs(args: readonly unknown[]): ClassRequest {
  const option = optionOf(args.length === 1 ? args[0] : args[1]);
  const isFirst = typeof option === 'string';
  const url = isFirst ? option : option.enter;
  const valueOf = (key: string): string | undefined => getUrlparams(url, key) || undefined;
  const isLocal = isFirst ? isLocalAddress(option) : option.offline === true;
  const facts = isLocal ? {} : { lessonId: valueOf('lessonId'), courseId: valueOf('courseId') };
  const more = isLocal || isFirst ? {} : { ai: valueOf('ai'), isTeacher: valueOf('isTeacher') };
  return { requester: args[0], option, isLocal, facts: { ...facts, ...more } };
}
