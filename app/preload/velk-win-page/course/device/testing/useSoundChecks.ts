// The microphone and the speaker of the device page: what is chosen, and the check of one of them at a time.
import { reactive } from 'vue';
import { conf, onHost } from '../../../shell/conf';
import { homeAppStore } from '../../../shell/store';
import type { Devices } from '../deviceList';
import { log } from '../log';
import { MediaDeviceHelper } from '../MediaDeviceHelper';
import { sendDeviceChoice } from '../sendDeviceChoice';

export type DeviceOption = { id: string | number; name: string };

/** Stands in each list until the devices are known. */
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
/** The volume stands still while the sound plays; the bar must not. */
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
    // A failure is in the log, and the bar stays dark.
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

  // The device check before class asks for the file as well, and this page hears the answer.
  onHost('RetTestAudioFile', ({ file }) => {
    if (!sound.speak.isChecking) return;
    const spkSoundLevelCb = (level: number) => show('speak', level + Math.random() * LIVELINESS);
    const play = { audioFile: file, bRepeat: true, spkSoundLevelCb };
    MediaDeviceHelper.startPlayAudio(play, getters.isMac).catch(() => undefined);
  });

  /** The system's choices, of which the class is told. */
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
