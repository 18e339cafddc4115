import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { Sender } from '@/shell';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import type { AnswerV2, ArgumentV2, RequestNameV2 } from '../../sharedIPC/v2/requests';

/** The window of the room that is open, or was last; nothing before the first one. */
export type Room = MainWindow | undefined;

/** Whoever asks, the room is the one that is open. A failure reaches the page as a failed call. */
export type HandlerV2<Name extends RequestNameV2> = (
  event: Sender,
  room: Room,
  argument: ArgumentV2<Name>,
) => AnswerV2<Name> | Promise<AnswerV2<Name>>;

/** One handler for each request of the contract. */
export type HandlersV2 = { [Name in RequestNameV2]: HandlerV2<Name> };

/** Answers, if there are any, go to the sender under the message's name. */
export type ListenersV2 = Record<MessageNameV2, (event: Sender, room: Room, payload: unknown) => void | Promise<void>>;
