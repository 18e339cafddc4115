import { MODIFIERS } from '../inBrowser/keys';
import type { HostShortcuts, Unsubscribe } from '../types';

/** Writes keys as pages report them: first the modifiers in their order, then the other keys by name. */
const normal = (keys: string): string => {
  const parts = keys.split('+').map((key) => (key.length === 1 ? key.toUpperCase() : key));
  const modifiers = MODIFIERS.filter((name) => parts.includes(name));
  return [...modifiers, ...parts.filter((key) => !(modifiers as string[]).includes(key)).sort()].join('+');
};

export class Shortcuts implements HostShortcuts {
  private readonly actions = new Map<string, () => void>();

  register(keys: string, action: () => void): Unsubscribe {
    const name = normal(keys);
    this.actions.set(name, action);
    return () => {
      if (this.actions.get(name) === action) this.actions.delete(name);
    };
  }

  pressed(keys: string): void {
    this.actions.get(normal(keys))?.();
  }
}
