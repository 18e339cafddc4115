// Message boxes and the folder picker, drawn over the window's page.

const make = (tag: string, style: Partial<CSSStyleDeclaration>, ...content: (Node | string)[]): HTMLElement => {
  const element = document.createElement(tag);
  Object.assign(element.style, style);
  element.append(...content);
  return element;
};

const GREEN = '#17886e';
const colours = { info: GREEN, question: GREEN, warning: '#c77700', error: '#c62f2f' };

const drawings = {
  up: 'M12 19V5m-6 6 6-6 6 6',
  folder: 'M3 7a2 2 0 0 1 2-2h4l2 3h8a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z',
};

/** Drawn: not every system has a font with pictures. */
function icon(name: keyof typeof drawings): Element {
  const [svg, path] = ['svg', 'path'].map((tag) => document.createElementNS('http://www.w3.org/2000/svg', tag));
  const look = { viewBox: '0 0 24 24', width: '20', fill: 'none', stroke: GREEN, 'stroke-width': '2' };
  for (const [key, value] of Object.entries(look)) svg.setAttribute(key, value);
  path.setAttribute('d', drawings[name]);
  svg.append(path);
  return svg;
}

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

/** Lays a box over everything in the window. It has the keys; its last button is the one that changes nothing. */
function open(title: string, colour: string, content: Node[], buttons: HTMLElement[]): () => void {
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
      color: '#22303c',
    },
    box,
  );
  document.body.append(cover);
  const last = buttons.at(-1);
  last?.focus();
  cover.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') last?.click();
  });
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

const rowLook: Partial<CSSStyleDeclaration> = {
  display: 'flex',
  alignItems: 'center',
  gap: '8px',
  width: '100%',
  padding: '6px 8px',
  border: '0',
  background: 'none',
  color: 'inherit',
  font: 'inherit',
  textAlign: 'left',
  cursor: 'pointer',
};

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
      { height: '240px', overflow: 'auto', border: '1px solid #d5e1dd', borderRadius: '9px', padding: '4px' },
      ...['..', ...folders].map((name) => {
        const isUp = name === '..';
        const row = make('button', rowLook, icon(isUp ? 'up' : 'folder'), isUp ? '上一级' : name);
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
