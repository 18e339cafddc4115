// The audio worklet that measures a microphone's level. It runs on the page's audio thread.
declare const currentTime: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

/** The share of the level that remains after one block of silence. */
const DECAY = 0.8;
const POST_EVERY_S = 0.5;

class VolumeMeter extends AudioWorkletProcessor {
  private level = 0;
  private postedAt = currentTime;

  /** Returns true, so that the meter keeps running while it has no input. */
  process(inputs: Float32Array[][]): boolean {
    const samples = inputs[0]?.[0];
    if (!samples) return true;
    let sum = 0;
    for (const sample of samples) sum += sample * sample;
    this.level = Math.max(Math.sqrt(sum / samples.length), this.level * DECAY);
    if (currentTime - this.postedAt > POST_EVERY_S) {
      this.port.postMessage({ eventType: 'volume', volume: this.level * 100 });
      this.postedAt = currentTime;
    }
    return true;
  }
}

registerProcessor('vumeter', VolumeMeter);

export {};
