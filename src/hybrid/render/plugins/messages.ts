// What pages send to the record player. Some of the names are misspelt.

type Rectangle = [x: unknown, y: unknown, width: unknown, height: unknown];

export interface StartParameters {
  /** Path of a kept lesson's playlist, or a web address. */
  url?: string;
  /** More addresses of the same lesson. They may be in groups, or JSON text. */
  urlList?: unknown;
  /** Seconds. */
  pos?: number;
  /** Milliseconds between two reports of the position. */
  time_callback_spacing?: number;
  /** Which parts of the picture the main embed and the head embed show. Without them the main embed shows all of it. */
  stream_x?: number;
  stream_y?: number;
  stream_w?: number;
  stream_h?: number;
  head_x?: number;
  head_y?: number;
  head_w?: number;
  head_h?: number;
}

export type Parameters = StartParameters & {
  mode?: string;
  volumn?: number;
  speed?: number;
  img_path?: string;
};

export interface Message {
  method: string;
  parameters?: Parameters;
  callback?: string;
}

/** Returns the part that an embed shows, or nothing if the page names none. */
export function partOf(parameters: StartParameters, embed: 'stream' | 'head'): Rectangle | undefined {
  const part = (['x', 'y', 'w', 'h'] as const).map((side) => parameters[`${embed}_${side}`]) as Rectangle;
  return part[2] && part[3] ? part : undefined;
}

function textsIn(list: unknown): string[] {
  if (typeof list === 'string') return list ? [list] : [];
  return typeof list === 'object' && list !== null ? Object.values(list).flatMap(textsIn) : [];
}

function parsed(list: unknown): unknown {
  if (typeof list !== 'string') return list;
  try {
    return JSON.parse(list);
  } catch {
    return list;
  }
}

/** Returns all addresses of the lesson, each once, in the order in which they are tried. */
export function addressesOf({ url = '', urlList }: StartParameters): string[] {
  // The groups also hold other texts, such as the name of a resolution.
  const others = textsIn(parsed(urlList)).filter((text) => /^https?:\/\//i.test(text));
  return [...new Set([url, ...others])].filter(Boolean);
}
