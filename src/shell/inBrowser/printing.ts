// The print preview covers the window, and needs no click. A stranger could show anything in it.
import { apply, reader } from './kept';
import { DOUBLE_CLICK_MS, PRESS } from './protocol';

const now = performance.now.bind(performance);
const toLowerCase = Reflect.get(String.prototype, 'toLowerCase');
const timeOf = reader(Event.prototype, 'timeStamp');
const keyOf = reader(KeyboardEvent.prototype, 'key');
const isRepeated = reader(KeyboardEvent.prototype, 'repeat');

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
  Reflect.set(prototype, 'execCommand', function (this: Document, command: string, showsUi: unknown, value: unknown) {
    // It may be an object that calls itself something else each time.
    const name = `${command}`;
    if (apply(toLowerCase, name, []) !== 'print') return apply(execute, this, [name, showsUi, value]);
    print?.();
    return print !== undefined;
  });
}

export const keepFromPrinting = (): void => replacePrint();

/** Otherwise the preview could come back as often as the person closes it. `ask` fails if the page forbids such requests. */
export function printOncePerPress(ask: () => unknown): void {
  const print = window.print.bind(window);
  let isAnswered = true;
  const mayPrint = (): unknown => {
    try {
      if (isAnswered) return ask();
    } catch {
      // A page that could choose between the two would print twice for each press.
      isAnswered = false;
    }
    return isPressed;
  };
  replacePrint(() => {
    if (!mayPrint()) return;
    isPressed = false;
    print();
    closedAt = now();
  });
}

function closes(event: Event): boolean {
  try {
    return isRepeated(event as KeyboardEvent) || keyOf(event as KeyboardEvent) === 'Escape';
  } catch {
    // It is no key.
    return false;
  }
}

/** A press in one of the page's frames counts, too. */
export function tellPresses(toHost: (text: string) => void): void {
  const tell = (event: Event): void => {
    if (!event.isTrusted || closes(event) || timeOf(event) - closedAt <= DOUBLE_CLICK_MS) return;
    isPressed = true;
    toHost(PRESS);
  };
  for (const name of ['pointerdown', 'keydown']) addEventListener(name, tell, true);
}
