// The messages to and from the client's record player.

/** The three pictures lie in a frame of 1280 by 720: the lesson at the left, the teacher in the upper right corner. */
const threeSplitFields = {
  ...{ stream_x: 0, stream_y: 0, stream_w: 960, stream_h: 720 },
  ...{ head_x: 960, head_y: 0, head_w: 320, head_h: 240 },
};

export interface Start {
  liveRoomId: number;
  url: string;
  /** The addresses of more streams of the same video. */
  urlList: unknown[];
  /** Seconds. */
  pos: number;
}

export const startParameters = ({ url, urlList, pos }: Start, isThreeSplit: boolean) => ({
  url,
  pos: Math.floor(pos),
  urlList,
  /** Milliseconds between two reports of the position. */
  time_callback_spacing: 1000,
  speaker_index: -1,
  is_encode: true,
  ...(isThreeSplit && threeSplitFields),
});

export interface Told {
  type?: string;
  code?: number;
  /** The lesson has failed because no data arrived, not because the data are damaged. */
  isSilent?: boolean;
  max_dulation_time?: number;
  dulation?: number;
  nUtcTime?: number;
  img_path?: string;
}
