import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { Sender } from '@/shell';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import type { AnswerV2, ArgumentV2, RequestNameV2 } from '../../sharedIPC/v2/requests';

/** The window of the open room, or of the last one. Nothing before the first room. */
export type Room = MainWindow | undefined;

/** Gets the open room, whichever page asks. If the handler throws, the page's call fails. */
export type HandlerV2<Name extends RequestNameV2> = (
  event: Sender,
  room: Room,
  argument: ArgumentV2<Name>,
) => AnswerV2<Name> | Promise<AnswerV2<Name>>;

/** One handler for each request of the contract. */
export type HandlersV2 = { [Name in RequestNameV2]: HandlerV2<Name> };

/** A listener answers the sender under the name of its message, if at all. */
export type ListenersV2 = Record<MessageNameV2, (event: Sender, room: Room, payload: unknown) => void | Promise<void>>;
