// The microphone and the speaker on the device page. Only one of them is tested at a time.
import { reactive } from 'vue';
import { conf, onHost } from '../../../shell/conf';
import { homeAppStore } from '../../../shell/store';
import type { Devices } from '../deviceList';
import { log } from '../log';
import { MediaDeviceHelper } from '../MediaDeviceHelper';
import { sendDeviceChoice } from '../sendDeviceChoice';

export type DeviceOption = { id: string | number; name: string };

/** Shown in each list until the devices are known. */
export const LOADING: DeviceOption = { id: -1, name: '加载中...' };

export type SoundKind = 'mic' | 'speak';

const kinds = {
  mic: { devices: 'micDevices', byDefault: 'defaultMicId', switchFailed: '切换麦克风失败' },
  speak: { devices: 'spkDevices', byDefault: 'defaultSpkId', switchFailed: '切换扬声器失败' },
} as const;

export interface SoundDevice {
  id: string | number;
  options: DeviceOption[];
  isChecking: boolean;
  /** The lit segments of its level bar. */
  code: number;
}

const LEVEL_PER_SEGMENT = 3;
/** The volume stays the same while the sound plays. This much random movement shows that it plays. */
const LIVELINESS = 5;

export function useSoundChecks() {
  const { getters } = homeAppStore;
  const newDevice = (): SoundDevice => ({ id: LOADING.id, options: [LOADING], isChecking: false, code: 0 });
  const sound = reactive({ mic: newDevice(), speak: newDevice() });

  const show = (kind: SoundKind, level: number) => (sound[kind].code = Math.ceil(level / LEVEL_PER_SEGMENT));

  function stop(): void {
    MediaDeviceHelper.stopRecordAudio();
    MediaDeviceHelper.stopPlayAudio();
    for (const kind of ['mic', 'speak'] as const) Object.assign(sound[kind], { isChecking: false, code: 0 });
  }

  function hearMicrophone(): void {
    const chosen = MediaDeviceHelper.devices.micDevices.find(({ id }) => id === sound.mic.id);
    // A failure is logged, and the bar stays dark.
    MediaDeviceHelper.startRecordAudio((level) => show('mic', level), true, chosen?.deviceId).catch(() => undefined);
  }

  function toggleCheck(kind: SoundKind): void {
    const isOn = !sound[kind].isChecking;
    stop();
    sound[kind].isChecking = isOn;
    if (!isOn) return;
    if (kind === 'mic') hearMicrophone();
    else conf.KCefClient.invokeMethod('GetTestAudioFile', '');
  }

  // This page also hears the answer if the device check before class has asked for the file.
  onHost('RetTestAudioFile', ({ file }) => {
    if (!sound.speak.isChecking) return;
    const spkSoundLevelCb = (level: number) => show('speak', level + Math.random() * LIVELINESS);
    const play = { audioFile: file, bRepeat: true, spkSoundLevelCb };
    MediaDeviceHelper.startPlayAudio(play, getters.isMac).catch(() => undefined);
  });

  /** Chooses the system's default devices, and tells the pages of the class. */
  function take(devices: Devices): void {
    for (const kind of ['mic', 'speak'] as const) {
      const options = devices[kinds[kind].devices];
      const id = devices[kinds[kind].byDefault] || (options[0]?.id ?? '');
      Object.assign(sound[kind], { options, id });
      sendDeviceChoice(id, kind);
    }
  }

  async function choose(kind: SoundKind, id: string): Promise<void> {
    if (!id) return;
    sound[kind].id = id;
    if (kind === 'mic') {
      MediaDeviceHelper.stopRecordAudio();
      show('mic', 0);
    }
    const { errNo, errMsg } = await MediaDeviceHelper[kind === 'mic' ? 'switchMic' : 'switchSpk'](id);
    if (errNo !== 0) return log(`${kinds[kind].switchFailed}${errMsg}`);
    sendDeviceChoice(id, kind);
    if (kind === 'mic' && sound.mic.isChecking) hearMicrophone();
  }

  return { sound, take, choose, toggleCheck, stop };
}
