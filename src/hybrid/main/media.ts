import os from 'node:os';
import { join } from 'node:path';
import { fileUtils } from '@/addons';
import { soundDeviceIds } from '@/addons/natives/defaultDevices';
import { STREAM_MEDIA } from '@/apis';
import { isOn } from '@/common/application/flags';
import { mediaLogPath, watchPlayerPage } from '@/common/application/playerCrashLog';
import { audibleVolume } from '@/common/system/os/volume';
import { STATIC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { host, type Sender } from '@/shell';
import { isMac } from '@/utils/platform';
import { mediaChannels, type MediaFacts } from '../sharedIPC/privateChannels';
import { servePrivate } from './serve';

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

const choose =
  (operation: 'setDefaultMic' | 'setDefaultSpk') => async (_sender: Sender, device: { deviceId: string }) =>
    // On macOS a page chooses the device for each stream that it opens.
    isMac ? 'success' : fileUtils[operation](device);

/** Call it once for each process. */
export const serveMedia = (): void =>
  servePrivate(mediaChannels, {
    'media/facts': facts,
    'media/processId'({ page }) {
      watchPlayerPage(page);
      return page.pid();
    },
    'media/soundDeviceIds': soundDeviceIds,
    'media/getVolume': () => audibleVolume(),
    'media/setDefaultMic': choose('setDefaultMic'),
    'media/setDefaultSpk': choose('setDefaultSpk'),
  });
