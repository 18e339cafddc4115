import { isObject } from '@/utils/kinds';
import { getUrlparams } from '@/utils/url';

/** With what a page enters a class of the second generation. The rooms may read more of it than stands here. */
export interface ClassOption extends Record<string, unknown> {
  /** Address of the room; its query tells the lesson. */
  enter: string;
  /** A lesson that lies on disk. */
  offline?: boolean;
  /** The room of the asking page gives way to this one. */
  switchRoom?: boolean;
  /** Pages of a room into which the client itself leads. */
  initUrl?: string;
  downUrl?: string;
  roomUrl?: string;
}

/** What the address of a class tells of it. */
export interface ClassFacts {
  lessonId?: string;
  courseId?: string;
  ai?: string;
  isTeacher?: string;
}

export interface ClassRequest {
  /** Who asks: the id of a window. */
  requester: unknown;
  /** A record for the second generation of rooms, the plain address for the first. */
  option: ClassOption | string;
  /** The lesson lies on disk. */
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

/** Such a room begins with the first of its pages. */
export const isLedByClient = ({ initUrl, downUrl, roomUrl }: Partial<ClassOption>): boolean =>
  Boolean(initUrl && downUrl && roomUrl);

/** The address of a player names the playlist of a lesson that lies on disk. */
export const isLocalAddress = (address: string): boolean => address.includes('.m3u8');

/** Arguments of an entry: [who asks, option], or the option alone. */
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
