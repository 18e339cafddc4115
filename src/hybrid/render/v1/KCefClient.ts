import type { PageMessenger } from '../../sharedIPC/messenger';
import { type PreDownload, VERSION_Enum } from '../../sharedIPC/preDownload';
import type { MethodNameV1 } from '../../sharedIPC/v1/methods';
import { createCommonData, lessonKeys } from '../commonData';
import { createCurrentWindow } from '../currentWindow';
import { createLocalData } from '../localData';
import { mediaDevicesOf } from '../media/mediaDevices';
import { write } from '../pageConsole';
import { createPreDownload } from '../preDownload';
import { KCefClientEmitOn } from './emitOnFront';
import { fileManagerOf } from './fileManager';
import { createWhenSenderMayCall } from './framedCallers';
import { createInvokeMethodBody, type InvokeMethodBody } from './invokeMethods';
import { lectureDownloadManagerOf } from './LectureDownloadManager';
import { Listeners, type Callback } from './listenerMethods';

declare global {
  interface Window {
    KCefClient?: KCefClient;
    InvokeMethodBody?: InvokeMethodBody;
  }
}

type MethodName = MethodNameV1 | PreDownload;

/** The page API of the first generation. */
export class KCefClient {
  readonly currentWindow;
  readonly __container__ = 'browserWindow';
  readonly __containerId__: number;
  readonly __browserWindowId__: number;
  readonly invokeEmitOn;
  readonly LectureDownloadManager;
  readonly FileManager;
  readonly MediaDevices;
  readonly localData;
  readonly whenSenderMayCall;
  readonly addEventListener: (methodName: string, callback: Callback) => void;
  readonly removeEventListener: (methodName: string, callback: Callback) => void;
  private readonly methods: InvokeMethodBody;
  private lessonData?: ReturnType<typeof createCommonData>;

  constructor(private readonly client: PageMessenger) {
    this.currentWindow = createCurrentWindow(client);
    this.__containerId__ = client.windowId;
    this.__browserWindowId__ = client.windowId;
    this.invokeEmitOn = new KCefClientEmitOn(client);
    this.LectureDownloadManager = lectureDownloadManagerOf(this.invokeEmitOn);
    this.FileManager = fileManagerOf(this.invokeEmitOn);
    this.MediaDevices = mediaDevicesOf(client);
    this.localData = createLocalData(client, lessonKeys);
    this.whenSenderMayCall = createWhenSenderMayCall(client);
    const listeners = new Listeners(client);
    this.addEventListener = listeners.BindIpcToListener;
    this.removeEventListener = listeners.UnBindIpcToLostener;
    this.methods = {
      ...createPreDownload(client, this.localData, VERSION_Enum.V1),
      ...createInvokeMethodBody(client),
    };
    window.InvokeMethodBody = this.methods;
  }

  /** Made on first use: few pages need the lesson's data, and making it takes a while. */
  get CommonData() {
    return (this.lessonData ??= createCommonData(this.client, this.localData));
  }

  /** Returns nothing: replies go to the listeners. */
  invokeMethod = (name: MethodName, ...args: unknown[]): void => {
    if (Object.hasOwn(this.methods, name)) return this.methods[name](...args);
    write(`method:${name} not exit`);
    this.methods.MethodNotFound(...args);
  };

  /**
   * For methods whose reply is named "Re" and the method's name. A function as the last argument gets the next reply.
   */
  invokeMethodV2 = (name: MethodName, ...args: unknown[]): void => {
    const callback = args.at(-1);
    if (typeof callback === 'function' && Object.hasOwn(this.methods, name)) {
      const once: Callback = (payload) => {
        this.removeEventListener(`Re${name}`, once);
        (callback as Callback)(payload);
      };
      this.addEventListener(`Re${name}`, once);
    }
    this.invokeMethod(name, ...args);
  };

  close = (): void => this.currentWindow.close();
}
