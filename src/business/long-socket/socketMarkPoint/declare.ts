/**
 * The `action` of a record. The client itself records the socket, the samples and the received signals. All other
 * actions come from pages.
 */
export const ISocketActionEnum = {
  SOCKET_SUCCESS: 100,
  SOCKET_FAILED: 101,
  ENTER_ROOM: 102,
  EXIT_ROOM: 103,
  BACKGROUND: 104,
  SLEEP_MODE: 105,
  IN_ROOM: 200,
  GET_SIGNAL: 300,
  SEND_SIGNAL: 301,
  HTTP_GET_SIGNAL: 302,
  HTTP_SEND_SIGNAL: 303,
  GET_MESSAGE: 1300,
  HTTP_GET_MESSAGE: 1301,
} as const;

/** The values of a sample: the pupil is in the room, connected, or both. */
export const IRoomStatusEnum = { IS_IN_ROOM: 1, IS_IN_LCS: 2, IS_IN_LCS_ROOM: 3 } as const;

/** The values of `point` in a mark of a page. */
export const IMarkPointKeyEnum = {
  INITPARAMS: 'initParams',
  CONNECT: 'connect',
  INROOM: 'inRoom',
  LOCKSCREEN: 'lockScreen',
  EXITROOM: 'exitRoom',
  CLASSOVER: 'classOver',
} as const;
