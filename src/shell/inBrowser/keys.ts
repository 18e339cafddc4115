// Reports keys that are held together with Ctrl or the command key, for the client's shortcuts: "Ctrl+Shift+I",
// "Ctrl+J+K+L". Nothing else that a pupil types leaves the page.
import { isField, isForEditing } from './noBrowser';

export const MODIFIERS = ['Ctrl', 'Meta', 'Alt', 'Shift'] as const;

const nameOf = (event: KeyboardEvent): string => event.code.replace(/^(Key|Digit)/, '');
const isModifier = (event: KeyboardEvent): boolean => /^(Control|Meta|Alt|Shift)/.test(event.code);

export function watchKeys(report: (keys: string) => void): void {
  const held = new Set<string>();
  addEventListener(
    'keydown',
    (event) => {
      if (!event.isTrusted || event.repeat || isModifier(event)) return;
      if (!event.ctrlKey && !event.metaKey) return held.clear();
      held.add(nameOf(event));
      // In a text field such keys edit the text: Ctrl+Shift+Z, for example, is "redo" there.
      if (isField(event.composedPath()[0]) && isForEditing(event)) return;
      const flags = [event.ctrlKey, event.metaKey, event.altKey, event.shiftKey];
      report([...MODIFIERS.filter((_, index) => flags[index]), ...[...held].sort()].join('+'));
    },
    true,
  );
  addEventListener('keyup', (event) => (isModifier(event) ? held.clear() : held.delete(nameOf(event))), true);
  addEventListener('blur', () => held.clear());
}
