export type Sound = AudioBuffer | HTMLAudioElement;

/** Sounds are decoded before they are needed, so that they start without delay. */
class Player {
  private made: AudioContext | undefined;

  /** Created with the first sound, so that a page without sounds does not open the sound device. */
  private get context(): AudioContext | undefined {
    return (this.made ??= window.AudioContext && new AudioContext());
  }

  async getBuffer(url: string): Promise<Sound> {
    const { context } = this;
    if (context) return context.decodeAudioData(await (await fetch(url)).arrayBuffer());
    const element = new Audio(url);
    await new Promise((loaded, fail) => {
      element.addEventListener('loadedmetadata', loaded);
      element.addEventListener('error', () => fail(new Error(`no sound at ${url}`)));
    });
    return element;
  }

  play(sound: Sound | undefined): AudioBufferSourceNode | HTMLAudioElement | false {
    if (!sound) return false;
    const complain = (error: unknown): void => console.warn('[sound]:', error);
    if (sound instanceof HTMLAudioElement) {
      sound.play().catch(complain);
      return sound;
    }
    const context = this.context!;
    if (context.state !== 'running') context.resume().catch(complain);
    const source = context.createBufferSource();
    source.buffer = sound;
    source.connect(context.destination);
    source.start(0);
    return source;
  }
}

export const SoundPlayer = new Player();
