// Message boxes and the folder picker, drawn over the window's page.

const make = (tag: string, style: Partial<CSSStyleDeclaration>, ...content: (Node | string)[]): HTMLElement => {
  const element = document.createElement(tag);
  Object.assign(element.style, style);
  element.append(...content);
  return element;
};

const colours = { info: '#2f6fde', question: '#2f6fde', warning: '#c77700', error: '#c62f2f' };

function pressable(element: HTMLElement, press: () => void): HTMLElement {
  element.dataset.press = '';
  element.addEventListener('click', press);
  return element;
}

function button(text: string, primary: boolean, press: () => void): HTMLElement {
  const element = make(
    'button',
    {
      font: 'inherit',
      padding: '6px 18px',
      borderRadius: '6px',
      border: '1px solid #c3c9d4',
      background: primary ? '#2f6fde' : '#fff',
      color: primary ? '#fff' : '#222',
    },
    text,
  );
  return pressable(element, press);
}

/** Lays a box over everything in the window and keeps the keys inside it. */
function open(title: string, colour: string, content: Node[], buttons: HTMLElement[]): () => void {
  const box = make(
    'div',
    {
      minWidth: '300px',
      maxWidth: '80%',
      maxHeight: '90%',
      overflow: 'auto',
      background: '#fff',
      borderRadius: '10px',
      borderTop: `4px solid ${colour}`,
      padding: '18px 22px',
      boxShadow: '0 8px 40px #0006',
    },
    make('div', { fontWeight: '600', marginBottom: '10px', fontSize: '15px' }, title),
    ...content,
    make('div', { display: 'flex', gap: '8px', justifyContent: 'flex-end', marginTop: '16px' }, ...buttons),
  );
  const cover = make(
    'div',
    {
      position: 'fixed',
      inset: '0',
      zIndex: '2147483647',
      background: '#0004',
      display: 'flex',
      alignItems: 'center',
      justifyContent: 'center',
      font: '14px system-ui, "Noto Sans CJK SC", sans-serif',
      color: '#222',
    },
    box,
  );
  document.body.append(cover);
  buttons.at(-1)?.focus();
  return () => cover.remove();
}

/** Answers the index of the pressed button. */
export function askInWindow(
  type: keyof typeof colours,
  title: string,
  message: string,
  buttons: string[],
): Promise<number> {
  return new Promise((done) => {
    const close = open(
      title,
      colours[type],
      [make('div', { whiteSpace: 'pre-wrap', lineHeight: '1.5' }, message)],
      buttons.map((text, index) =>
        button(text, index === 0, () => {
          close();
          done(index);
        }),
      ),
    );
  });
}

export type Pick = { open: string } | { choose: true } | { cancel: true };

/** One step of the folder picker: the pupil goes into a folder, takes this one or gives up. */
export function pickInWindow(title: string, folder: string, folders: string[]): Promise<Pick> {
  return new Promise((done) => {
    const end = (answer: Pick): void => {
      close();
      done(answer);
    };
    const list = make(
      'div',
      { height: '240px', overflow: 'auto', border: '1px solid #dde1e8', borderRadius: '6px', padding: '4px' },
      ...['..', ...folders].map((name) => {
        const row = make('div', { padding: '5px 8px', cursor: 'pointer' }, name === '..' ? '⬆ ..' : `📁 ${name}`);
        return pressable(row, () => end({ open: name }));
      }),
    );
    const close = open(
      title,
      colours.info,
      [make('div', { marginBottom: '8px', wordBreak: 'break-all' }, folder), list],
      [button('选择此文件夹', true, () => end({ choose: true })), button('取消', false, () => end({ cancel: true }))],
    );
  });
}

/** The middle of what a box shows under this text, for whoever presses it in a person's place; null when it is not there. */
export function findInBox(text: string): { x: number; y: number } | null {
  const found = [...document.querySelectorAll<HTMLElement>('[data-press]')].find((one) => one.textContent === text);
  if (!found) return null;
  const { x, y, width, height } = found.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}
