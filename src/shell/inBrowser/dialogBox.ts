// Message boxes that are drawn over the window's page, and the parts that the folder picker shares with them.
import { FULL_SCREEN_EVENTS } from './protocol';

export const make = (tag: string, style: Partial<CSSStyleDeclaration>, ...content: (Node | string)[]): HTMLElement => {
  const element = document.createElement(tag);
  Object.assign(element.style, style);
  element.append(...content);
  return element;
};

export const GREEN = '#17886e';
export const colours = { info: GREEN, question: GREEN, warning: '#c77700', error: '#c62f2f' };

export function pressable(element: HTMLElement, press: () => void): HTMLElement {
  element.dataset.press = '';
  element.addEventListener('click', press);
  return element;
}

export function button(text: string, primary: boolean, press: () => void): HTMLElement {
  const element = make(
    'button',
    {
      font: 'inherit',
      padding: '8px 20px',
      borderRadius: '20px',
      border: '0',
      background: primary ? GREEN : '#e9f2ef',
      color: primary ? '#fff' : 'inherit',
      cursor: 'pointer',
    },
    text,
  );
  return pressable(element, press);
}

export function textField(value: string, look: Partial<CSSStyleDeclaration>): HTMLInputElement {
  const fixed = { padding: '4px 8px', border: `1px solid ${GREEN}`, borderRadius: '6px', font: 'inherit' };
  const field = make('input', { ...fixed, color: 'inherit', ...look }) as HTMLInputElement;
  field.value = value;
  field.addEventListener('focus', () => field.select());
  return field;
}

/** Keeps the Tab key inside the box, so that it never reaches the page behind. */
function goRound(cover: HTMLElement, event: KeyboardEvent): void {
  const stops = [...cover.querySelectorAll<HTMLElement>('button, input')];
  const [next, end] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
  const { activeElement } = document;
  if (activeElement !== end && activeElement !== cover) return;
  event.preventDefault();
  next?.focus();
}

/** A page that asks could push the title out of the box with a long text. The first 18 pixels are the box's own edge. */
const inSight = { position: 'sticky', top: '-18px', marginTop: '-18px', padding: '18px 0 10px', background: '#fff' };

/**
 * Lays a box over the window and returns what closes it. The field, if there is one, gets the focus. Escape presses the
 * last button: it must change nothing.
 */
export function open(
  title: string,
  colour: string,
  content: Node[],
  buttons: HTMLElement[],
  field?: HTMLInputElement,
): () => void {
  const box = make(
    'div',
    {
      minWidth: '300px',
      maxWidth: '80%',
      maxHeight: '90%',
      overflow: 'auto',
      background: '#fff',
      borderRadius: '16px',
      borderTop: `6px solid ${colour}`,
      padding: '18px 22px',
      boxShadow: '0 8px 40px #0006',
    },
    make('div', { ...inSight, fontWeight: '600', fontSize: '15px' }, title),
    ...content,
    ...(field ? [field] : []),
    make('div', { display: 'flex', gap: '8px', justifyContent: 'flex-end', marginTop: '16px' }, ...buttons),
  );
  const cover = make(
    'div',
    {
      position: 'fixed',
      inset: '0',
      zIndex: '2147483647',
      background: 'rgb(0 0 0 / var(--shade))',
      display: 'flex',
      alignItems: 'center',
      justifyContent: 'center',
      outline: '0',
      font: '14px system-ui, "Noto Sans CJK SC", sans-serif',
      color: '#22303c',
    },
    box,
  );
  // So a click beside the box does not take the keyboard away from it.
  cover.tabIndex = -1;
  document.body.append(cover);
  const last = buttons.at(-1);
  const takeFocus = (): void => (field ?? last)?.focus();
  takeFocus();
  // Until a page has left the full screen, nothing else gets the focus.
  for (const name of FULL_SCREEN_EVENTS) document.addEventListener(name, takeFocus, { once: true });
  cover.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') last?.click();
    if (event.key === 'Tab') goRound(cover, event);
  });
  return () => cover.remove();
}

export interface BoxAnswer {
  /** The index of the pressed button. */
  button: number;
  /** What the field contains, if there is one. */
  text?: string;
}

/**
 * The button `aside` stands apart, and its index comes last. With `given`, the person can write into a field, which has
 * this text at first. Enter then presses the first button.
 */
export function askInWindow(
  type: keyof typeof colours,
  title: string,
  message: string,
  buttons: string[],
  aside?: string | null,
  given?: string | null,
): Promise<BoxAnswer> {
  return new Promise((done) => {
    const look = { width: '100%', boxSizing: 'border-box', marginTop: '10px' } as const;
    const field = typeof given === 'string' ? textField(given, look) : undefined;
    const end = (index: number): void => {
      close();
      done({ button: index, text: field?.value });
    };
    const answer = (text: string, index: number): HTMLElement => button(text, index === 0, () => end(index));
    const row = buttons.map(answer);
    if (aside) {
      row.unshift(answer(aside, buttons.length));
      row[0].style.marginRight = 'auto';
    }
    const content = make('div', { whiteSpace: 'pre-wrap', lineHeight: '1.5' }, message);
    const close = open(title, colours[type], [content], row, field);
    field?.addEventListener('keydown', (event) => {
      if (event.key === 'Enter' && !event.isComposing) end(0);
    });
  });
}

/** Returns the middle of what can be pressed under this text, so that a test can click there. */
export function findInBox(text: string): { x: number; y: number } | null {
  const found = [...document.querySelectorAll<HTMLElement>('[data-press]')].find((one) => one.textContent === text);
  if (!found) return null;
  const { x, y, width, height } = found.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}
