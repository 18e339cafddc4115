// The parts of the lesson's data that the client reads. Pages write these records, and put further fields into them.

export type Id = number | string;

type Open = Record<string, unknown>;

/** One live room's entry of the long connection. */
export interface LcsConfig extends Open {
  liveRoomId?: Id;
  lcsChannelId?: unknown;
  longConnSign?: unknown;
}

export interface InitRoomData extends Open {
  lcsConfig?: LcsConfig[];
  livingScenes?: unknown;
}

export interface CurrentRoom extends Open {
  roomType?: Id;
  lessonStatus?: unknown;
}

export interface StreamConf extends Open {
  appId?: unknown;
  token?: unknown;
  streamRoomId?: unknown;
  streamId?: unknown;
  streamType?: unknown;
}

export interface UserEntry extends Open {
  studentUid?: Id;
}

export interface SwitchEntry extends Open {
  name?: string;
  status?: unknown;
}

export interface InteractAnswerStatus extends Open {
  interactId?: unknown;
  excludeInPlayback?: unknown;
  interactType?: unknown;
}

/** Settings of the long connection. */
export interface ScsData extends Open {
  protoVersion?: number;
  product?: string;
  lcsVersion?: number;
  extra?: Open;
}
