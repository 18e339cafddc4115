/** What players and media devices, which live in the page, need of the main process. */
export const MediaChannel = {
  /** Synchronous: the `MediaFacts`. */
  FACTS: 'media/facts',
  /** Request: one of the `MediaServices`, and its argument. */
  SERVICE: 'media/service',
} as const;

/** What does not change while the client runs. */
export interface MediaFacts {
  isMac: boolean;
  /** Model of the first processor. */
  device: string;
  osVersion: string;
  appOs: string;
  appName: string;
  appVersionCode: string | number;
  disableEncryplog?: unknown;
  disableNewPlayerCache: boolean;
  /** Takes the place of both stream-media servers. */
  streamDomain?: string;
  /** The stream-media server where no cloud rule names one. */
  defaultStreamServer: string;
  logsPath: string;
  /** Address of the volume meter's worklet. */
  processorFile: string;
}

/** The system's ids of its sound devices, by the names that people see. */
export interface SoundDeviceIds {
  microphones: Record<string, string>;
  speakers: Record<string, string>;
  /** Ids of the default ones, where the browser does not know them. */
  chosen: string[];
}

export interface MediaServices {
  /** Of the asking page, which from then on counts as one that plays. */
  processId(): Promise<number>;
  soundDeviceIds(): Promise<SoundDeviceIds>;
  getVolume(): Promise<number>;
  /** "success", or what went wrong. */
  setDefaultMic(device: { deviceId: string }): Promise<string>;
  setDefaultSpk(device: { deviceId: string }): Promise<string>;
}
