import type { IpcMainOnChannel, IpcSystemInfoChannel } from '@/enum/ipc';
import type { RequestTable } from './request';

/** Messages of `ZI2Dodeve.invokeMethod`. */
export const commonMessages = {
  /** A download's configuration. The answer is the list of what was fetched. */
  EV2StartIdleDownload: {},
  /** {data, uuid} or {action: "stop", uuid}. The answers are the download's messages. */
  EV2Courseware2: {},
  EV2CoursewareAI: {},
  /** A step on the way into the room. There is no answer: the window loads the next page. */
  EV2ReadyPage: {},
  /** {path}. The answer contains the JSON files of that folder. */
  EV2GeneralGetFile: {},
  /** The answer comes when the room window is about to close, and contains nothing. */
  EV2BeforeBwClose: {},
  /** An answer comes before and after each signal that a container handles. */
  EV2ContainerPeriod: {},
  /** The answers are texts for the pupil. */
  EV2Notice: {},
} as const satisfies RequestTable;

/** Messages of `ZI2Dodeve.system`. */
export const systemMessages = {
  /** The answer is true when the machine locks or sleeps, and false when it is back. */
  EV2SystemLock: {},
  /** {status, during}: begins or ends a regular look at the network and the volume. */
  EV2ListenNetwork: {},
  EV2ListentVolume: {},
} as const satisfies RequestTable;

/** Old names that nobody hears any more, and those of the bus. */
type Unheard = 'EV2Courseware' | 'EV2PreloadCourseware' | 'EV2StopPreloadCourseware' | 'EV2Emit' | 'EV2EmitReturnData';

type Named =
  | Exclude<IpcMainOnChannel, Unheard>
  | Extract<IpcSystemInfoChannel, 'EV2SystemLock' | 'EV2ListenNetwork' | 'EV2ListentVolume'>;

/**
 * Messages that are answered on the same channel, as often as there is something to tell. Only the page that has sent
 * the message gets the answers.
 */
export const messagesV2 = { ...commonMessages, ...systemMessages } satisfies Record<Named, object>;

export type MessageNameV2 = keyof typeof messagesV2;
