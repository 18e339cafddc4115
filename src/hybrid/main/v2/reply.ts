import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { HostWindow, Sender } from '@/shell';
import type { EV2Reply, RequestV2 } from '../../sharedIPC/v2/request';
import { type AnswerV2, type ArgumentV2, type RequestNameV2, requestsV2 } from '../../sharedIPC/v2/requests';
import type { HandlersV2, Room } from './types';

export const success = (name: RequestNameV2, argument: unknown): EV2Reply => {
  const { echo }: RequestV2 = requestsV2[name];
  return { funcName: name, arg: echo === false ? {} : argument, errNo: 0, errMsg: 'success' };
};

export const failure = (name: RequestNameV2, argument: unknown, errMsg: unknown): EV2Reply => {
  const { failed }: RequestV2 = requestsV2[name];
  return { ...success(name, argument), errNo: 1, errMsg, ...(failed !== undefined && { data: failed }) };
};

/** Returns the open room. Throws if there has been none yet. */
export function openRoom(room: Room): MainWindow {
  if (!room) throw new Error('no room is open');
  return room;
}

/** Returns the top-level window of a room. Throws if it is closed. */
export function windowOf({ currentWindow }: MainWindow): HostWindow {
  if (!currentWindow || currentWindow.isDestroyed()) throw new Error('the room has no window');
  return currentWindow;
}

type Standard<Name extends RequestNameV2> = Extract<AnswerV2<Name>, EV2Reply>;
/** Fields that an answer has in addition to the standard ones of a success, or that replace them. */
type Parts<Name extends RequestNameV2> = Partial<Omit<Standard<Name>, 'funcName' | 'arg'>> | void;

type Works<Context> = {
  [Name in RequestNameV2]: (
    context: Context,
    argument: ArgumentV2<Name>,
    event: Sender,
  ) => Parts<Name> | Promise<Parts<Name>>;
};

/**
 * Makes handlers out of functions that only do the work. The page gets a success, or the error that the work has
 * thrown.
 */
const standardWith =
  <Context>(contextOf: (room: Room) => Context) =>
  <Given extends Partial<Works<Context>>>(works: Given): Pick<HandlersV2, keyof Given & RequestNameV2> =>
    Object.fromEntries(
      (Object.entries(works) as [RequestNameV2, Works<Context>[RequestNameV2]][]).map(([name, work]) => [
        name,
        async (event: Sender, room: Room, argument: never) => {
          try {
            return { ...success(name, argument), ...(await work(contextOf(room), argument, event)) };
          } catch (error) {
            return failure(name, argument, error);
          }
        },
      ]),
    ) as unknown as Pick<HandlersV2, keyof Given & RequestNameV2>;

/** For work on the open room. It fails if no room is open. */
export const inRoom = standardWith(openRoom);
/** For all other work. It gets the room as well, if there is one. */
export const standard = standardWith((room) => room);
