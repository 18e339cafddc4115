// Messages between the room and its views, over the window's event bus.

export interface Words {
  from: string;
  text: string;
}

const bus = window.ZI2Dodeve?.invokeEmitOn;

/** `to` is the name of a view, or "parent" for the room. */
export const say = (words: Words, to: string): void => bus?.emit('say', words, to);

export const hear = (listener: (words: Words) => void): void => bus?.on('say', (words) => listener(words as Words));
