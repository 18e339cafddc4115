// The print preview covers the window, and needs no click. A stranger could show anything in it.
import { DOUBLE_CLICK_MS, PRESS } from './protocol';

/** When the last preview has closed. A double click on its button ends in the page. */
let closedAt = -Infinity;
/** Whether the person has pressed anything in this document since it last printed. */
let isPressed = false;

/** Takes the place of each function that opens the preview. */
function replacePrint(print?: () => void): void {
  if (print) window.print = print;
  else Reflect.deleteProperty(globalThis, 'print');
  const { prototype } = Document;
  const execute = Reflect.get(prototype, 'execCommand') as (...args: unknown[]) => boolean;
  Reflect.set(prototype, 'execCommand', function (this: Document, command: unknown, ...more: unknown[]) {
    const name = String(command);
    if (name.toLowerCase() !== 'print') return execute.call(this, name, ...more);
    print?.();
    return print !== undefined;
  });
}

export const keepFromPrinting = (): void => replacePrint();

/** Otherwise the preview could come back as often as the person closes it. `ask` fails if the page forbids such requests. */
export function printOncePerPress(ask: () => unknown): void {
  const print = window.print.bind(window);
  const mayPrint = (): unknown => {
    try {
      return ask();
    } catch {
      return isPressed;
    }
  };
  replacePrint(() => {
    if (!mayPrint()) return;
    isPressed = false;
    print();
    closedAt = performance.now();
  });
}

/** A press in one of the page's frames counts, too. */
export function tellPresses(toHost: (text: string) => void): void {
  const tell = (event: Event): void => {
    const closes = event instanceof KeyboardEvent && (event.repeat || event.key === 'Escape');
    if (!event.isTrusted || closes || event.timeStamp - closedAt <= DOUBLE_CLICK_MS) return;
    isPressed = true;
    toHost(PRESS);
  };
  for (const name of ['pointerdown', 'keydown']) addEventListener(name, tell, true);
}
