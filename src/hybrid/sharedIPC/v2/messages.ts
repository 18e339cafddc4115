import type { IpcMainOnChannel, IpcSystemInfoChannel } from '@/enum/ipc';
import type { RequestTable } from './request';

/** Messages of `ZI2Dodeve.invokeMethod`. */
export const commonMessages = {
  /** A download's configuration; answered with the list of what was fetched. */
  EV2StartIdleDownload: {},
  /** {data, uuid} or {action: "stop", uuid}; answered with the download's messages. */
  EV2Courseware2: {},
  EV2CoursewareAI: {},
  /** A step of the way into the room; the window loads the next page instead of an answer. */
  EV2ReadyPage: {},
  /** {path}; answered with the JSON files of that folder. */
  EV2GeneralGetFile: {},
  /** Answered, without a payload, when the room window is about to close. */
  EV2BeforeBwClose: {},
  /** Answered before and after each signal that a container handles. */
  EV2ContainerPeriod: {},
  /** Answered with texts for the pupil. */
  EV2Notice: {},
} as const satisfies RequestTable;

/** Messages of `ZI2Dodeve.system`. */
export const systemMessages = {
  /** Answered true when the machine locks or sleeps, and false when it is back. */
  EV2SystemLock: {},
  /** {status, during}: begins or ends a regular look at the network and the volume. */
  EV2ListenNetwork: {},
  EV2ListentVolume: {},
} as const satisfies RequestTable;

/** Names that were given once and that nobody hears, and those of the bus. */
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
