/*
 * Builds an object whose methods each pass their own name and one optional argument to the main
 * process over a shared channel, and return the promise of its answer.
 */
import type { PageMessenger } from '../sharedIPC/messenger';
import { PageObjectChannel } from '../sharedIPC/pageObject';

/**
 * `as const` keeps the names as literals, from which MediaDevices takes its keys.
 */
const operations = [
  'initSDK',
  'releaseSDK',
  'getMicList',
  'getSpkList',
  'getCameraList',
  'getProcessorFile',
  'getVolume',
  'setDefaultMic',
  'setDefaultSpk',
] as const;

export type MediaDevices = Record<(typeof operations)[number], (data?: unknown) => Promise<unknown>>;

/** Microphones, speakers and cameras, which only the main process can ask. */
export const createMediaDevices = (client: PageMessenger): MediaDevices =>
  Object.fromEntries(
    operations.map((name) => [name, (data: unknown) => client.invoke(PageObjectChannel.MEDIA_DEVICES, name, data)]),
  ) as MediaDevices;
