// @offered: the client itself never loads this file. It has both sides of fetching lessons ahead of class in one place:
// the handlers of the main process, and the methods of the pages.
import { InjectToV1Main, InjectToV2Main, mainMethods } from '../main/preDownload';
import { createPreDownload } from '../render/preDownload';
import { VERSION_Enum } from '../sharedIPC/preDownload';

type Client = Parameters<typeof createPreDownload>[0];
type LocalData = Parameters<typeof createPreDownload>[1];

export const SHARED_MAIN_METHODS = mainMethods;
export const SHARED_IPC_METHODS = createPreDownload;

export const InjectToV1 = {
  main: InjectToV1Main,
  /** Methods that the page has already stay as they are. */
  render: (methods: object, client: Client, localData: LocalData): object =>
    Object.assign(methods, { ...createPreDownload(client, localData, VERSION_Enum.V1), ...methods }),
};

export const InjectToV2 = {
  main: InjectToV2Main,
  render: (methods: object, client: Client, localData: LocalData): object =>
    Object.assign(methods, createPreDownload(client, localData, VERSION_Enum.V2)),
};
