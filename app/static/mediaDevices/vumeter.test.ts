/*
 * Runs the meter without a browser: the audio globals are stubbed, the clock is set by hand, and
 * the posted levels are collected through a false port.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => void vi.unstubAllGlobals());

test('the level follows the loudest block, decays in silence, and is posted twice a second at most', async () => {
  const levels: number[] = [];
  const port = { postMessage: ({ volume }: { volume: number }) => levels.push(Math.round(volume)) };
  let meter!: { process(inputs: Float32Array[][]): boolean };
  vi.stubGlobal('currentTime', 10);
  vi.stubGlobal(
    'AudioWorkletProcessor',
    class {
      port = port;
    },
  );
  vi.stubGlobal('registerProcessor', (_name: string, Meter: new () => typeof meter) => (meter = new Meter()));
  // Loaded only after the stubs, since the module extends and registers its processor while it
  // loads.
  await import('./vumeter');

  const [loud, silent] = [[Float32Array.of(0.5, -0.5)], [Float32Array.of(0, 0)]];
  for (const [time, channels] of [
    [10.5, loud],
    [10.6, silent],
    [11, silent],
    [12, []],
    [12.1, loud],
  ] as [number, Float32Array[]][]) {
    vi.stubGlobal('currentTime', time);
    expect(meter.process([channels])).toBe(true);
  }
  // At 10.5 exactly half a second has passed, which is not enough to post. At 10.6 the level is
  // 0.5 × 0.8, posted as 40. The block without channels changes nothing, and at 12.1 the loud
  // block gives 50.
  expect(levels).toEqual([40, 50]);
});
