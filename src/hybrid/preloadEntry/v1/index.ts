// Runs before the scripts of every page of a first-generation window, in its frames too.
import type { PageMessenger } from '../../sharedIPC/messenger';
import { createCommonData, lessonKeys } from '../commonData';
import { KCefClientEmitOn } from '../emitOnFront';
import { fileManagerOf } from '../fileManager';
import { createLocalData } from '../localData';

declare const client: PageMessenger;

const localData = createLocalData(client, lessonKeys);
const invokeEmitOn = new KCefClientEmitOn(client);

Object.assign(window, {
  ele_winId: client.windowId,
  KCefClient: {
    localData,
    invokeEmitOn,
    FileManager: fileManagerOf(invokeEmitOn),
    CommonData: createCommonData(client, localData),
  },
});
