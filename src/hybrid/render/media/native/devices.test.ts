/*
 * Checks how a microphone's browser label is matched to a system id, with a stubbed device list
 * and a fake main process.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { PageMessenger } from '../../../sharedIPC/messenger';
import { nativeDevices } from './devices';

test('a device has the id of the system, also when the browser says more of it than its name', async () => {
  const labels = [
    '麦克风 (Headset)',
    '麦克风 (USB) (046d:0a8f)',
    'Buds (Bluetooth)',
    'Studio (2nd)',
    '其他 (0d8c:0014)',
  ];
  const devices = labels.map((label, n) => ({ kind: 'audioinput', label, deviceId: `browser-${n}` }));
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => devices } });
  onTestFinished(() => void vi.unstubAllGlobals());
  // "Studio" must not match "Studio (2nd)", since only a hex pair or "Bluetooth" in the last
  // brackets is cut off.
  const microphones = { '麦克风 (Headset)': 'a', '麦克风 (USB)': 'b', Buds: 'c', Studio: 'd' };
  const client = { invoke: async () => ({ microphones, speakers: {}, chosen: [] }) } as unknown as PageMessenger;
  const { QmsAVSourceManager } = nativeDevices(client);
  const found = Object.values(await new QmsAVSourceManager().getAllMicInfo());
  // The last label is shortened to "其他", which the table lacks, so the browser's id stays.
  expect(found.map(({ id }) => id)).toEqual(['a', 'b', 'c', 'browser-3', 'browser-4']);
});
