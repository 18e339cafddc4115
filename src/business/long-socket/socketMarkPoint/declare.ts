/** The `action` of a record. The client writes those of the socket, the samples and the receipts; pages mark the rest. */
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

/** A sample: in the room, connected, or both. */
export const IRoomStatusEnum = { IS_IN_ROOM: 1, IS_IN_LCS: 2, IS_IN_LCS_ROOM: 3 } as const;

/** The `point` of a page's mark. */
export const IMarkPointKeyEnum = {
  INITPARAMS: 'initParams',
  CONNECT: 'connect',
  INROOM: 'inRoom',
  LOCKSCREEN: 'lockScreen',
  EXITROOM: 'exitRoom',
  CLASSOVER: 'classOver',
} as const;
