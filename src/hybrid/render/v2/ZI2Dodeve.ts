import type { LocalCommonData } from '@/data/commonData/localCommonData';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { createCurrentWindow, type CurrentWindow } from '../currentWindow';
import type { PageLocalData } from '../localData';
import { type AiPackage, createAiLib } from '../media/aiLib';
import type { KrvPlayer } from '../media/krvPlayer';
import { mediaDevicesOf } from '../media/mediaDevices';
import type { IpcFunc } from './IpcFunc';
import type { PageObjects } from './pageObjects';
import type { AiSignalPlayer, BvSignalManager, BvSignalPlayer } from './signalPlayers';

declare global {
  interface Window {
    /** The page API of the second generation. */
    ZI2Dodeve?: Partial<ZI2Dodeve>;
  }
}

/** Constants that the client gives to the pages of its rooms. */
export interface RoomValues {
  PC_STAGE_ENUM: Record<string, string>;
  API_VERSION: string;
  MONITORING_MARK: string;
  isMac: boolean;
}

/** The page API of the second generation. Each kind of window and view adds members of its own. */
export class ZI2Dodeve {
  readonly currentWindow: CurrentWindow;
  readonly currentWebContents: { readonly id: number };
  readonly invokeMethod: PageObjects['invoke'];
  readonly bvManager: PageObjects['browserViewManager'];
  readonly clientUI: PageObjects['clientUI'];
  readonly system: PageObjects['system'];
  readonly MediaDevices;
  readonly AILib: Partial<AiPackage>;
  readonly PC_STAGE_ENUM: Record<string, string>;
  readonly monitor: PageObjects['monitor'];
  readonly __containerId__: number;
  readonly __browserWindowId__: number;
  readonly __containerType__ = '';
  readonly __apiVersion__: string;

  declare readonly __container__?: 'browserWindow' | 'browserView';
  /** The client sets it when the page has loaded. */
  declare __browserViewName__?: string;
  declare __sourceType__?: string;
  declare readonly invokeEmitOn?: IpcFunc;
  declare readonly signalPlayer?: BvSignalPlayer;
  declare readonly signalManager?: BvSignalManager;
  declare readonly aiSignalPlayer?: AiSignalPlayer;
  declare readonly KRVPLAYER?: KrvPlayer;
  declare readonly localData?: PageLocalData;
  declare readonly CommonData?: LocalCommonData;
  /** The lesson's record, if it plays without a network. */
  declare readonly extInfo?: object;

  constructor(client: PageMessenger, objects: PageObjects) {
    const { PC_STAGE_ENUM, API_VERSION, isMac } = client.values as unknown as RoomValues;
    this.currentWindow = createCurrentWindow(client);
    this.currentWebContents = { id: client.pageId };
    this.invokeMethod = objects.invoke;
    this.bvManager = objects.browserViewManager;
    this.clientUI = objects.clientUI;
    this.system = objects.system;
    this.MediaDevices = mediaDevicesOf(client);
    this.AILib = createAiLib(objects.invoke, isMac);
    this.PC_STAGE_ENUM = PC_STAGE_ENUM;
    this.monitor = objects.monitor;
    this.__containerId__ = client.pageId;
    this.__browserWindowId__ = client.windowId;
    this.__apiVersion__ = API_VERSION;
  }

  /** Closes the whole window, even if a view's page calls it. */
  close(): void {
    this.currentWindow.close();
  }
}

/** The page API of a room window's own page. */
export class BWClient extends ZI2Dodeve {
  /** Does nothing. Older pages call it first. */
  init(): void {}
}

/** The page API of a view's page. */
export class BVClient extends ZI2Dodeve {
  constructor(client: PageMessenger, objects: PageObjects) {
    super(client, objects);
    this.init();
  }

  /** Does nothing. Older pages call it again. */
  init(): void {}
}
