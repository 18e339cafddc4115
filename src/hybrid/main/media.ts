import os from 'node:os';
import { join } from 'node:path';
import { fileUtils, soundDeviceIds } from '@/addons';
import { STREAM_MEDIA } from '@/apis';
import { isOn } from '@/common/application/flags';
import { mediaLogPath, watchPlayerPage } from '@/common/application/playerCrashLog';
import { audibleVolume } from '@/common/system/os/volume';
import { STATIC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { host, type Sender } from '@/shell';
import { isMac } from '@/utils/platform';
import { record, text } from '../sharedIPC/checks';
import { MediaChannel, type MediaFacts, type MediaServices } from '../sharedIPC/media';

function facts(): MediaFacts {
  const { appOs, appName, appVersionCode, disableEncryplog, disableNewPlayerCache, streamDomain } = runtimeConfig;
  return {
    isMac,
    device: os.cpus()[0]?.model ?? '',
    osVersion: `${os.version()}_${os.release()}`,
    appOs,
    appName,
    appVersionCode,
    disableEncryplog,
    disableNewPlayerCache: isOn(disableNewPlayerCache),
    streamDomain,
    defaultStreamServer: STREAM_MEDIA,
    logsPath: mediaLogPath(),
    processorFile: host.session.fileUrl(join(STATIC_PATH, 'mediaDevices/vumeter.js')),
  };
}

const isDevice = record({ deviceId: text });

const choose = (operation: 'setDefaultMic' | 'setDefaultSpk') => async (_sender: Sender, device: unknown) => {
  // There a page chooses the device for each stream that it opens.
  if (isMac) return 'success';
  if (!isDevice(device)) throw new Error(`${operation}: wrong arguments`);
  return fileUtils[operation](device);
};

const services: {
  [Name in keyof MediaServices]: (sender: Sender, argument: unknown) => ReturnType<MediaServices[Name]>;
} = {
  processId({ page }) {
    watchPlayerPage(page);
    return page.pid();
  },
  soundDeviceIds,
  getVolume: () => audibleVolume(),
  setDefaultMic: choose('setDefaultMic'),
  setDefaultSpk: choose('setDefaultSpk'),
};

/** Once for each process. */
export function serveMedia(): void {
  host.messages.handleSync(MediaChannel.FACTS, facts);
  host.messages.handle(MediaChannel.SERVICE, (sender, name, argument) => {
    if (!Object.hasOwn(services, String(name))) throw new Error(`no service ${String(name)}`);
    return services[name as keyof MediaServices](sender, argument);
  });
}
