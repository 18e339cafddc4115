// The folder picker, drawn over the window's page. The host reads the folders. The box stays until the pupil decides.
import { button, colours, GREEN, make, open, pressable, textField } from './dialogBox';

const drawings = {
  up: 'M12 19V5m-6 6 6-6 6 6',
  drive: 'M4 5h16a1 1 0 0 1 1 1v12a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1V6a1 1 0 0 1 1-1zM3 14h18m-4 2.5h1',
  folder: 'M3 7a2 2 0 0 1 2-2h4l2 3h8a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z',
};

/** The icons are drawn, since not every system has a font with such signs. */
function icon(name: keyof typeof drawings): Element {
  const [svg, path] = ['svg', 'path'].map((tag) => document.createElementNS('http://www.w3.org/2000/svg', tag));
  const look = { viewBox: '0 0 24 24', width: '20', fill: 'none', stroke: GREEN, 'stroke-width': '2' };
  for (const [key, value] of Object.entries(look)) svg.setAttribute(key, value);
  path.setAttribute('d', drawings[name]);
  svg.append(path);
  return svg;
}

export interface Place {
  name: string;
  path: string;
  isDrive: boolean;
}

export interface OpenFolder {
  path: string;
  /** Names of the folders in it. */
  folders: string[];
  /** Where else the pupil may look: his own folder and the drives. */
  places: Place[];
  /** Tells the pupil why the last step has failed. */
  news?: string;
}

/** "open" holds the name of a folder in this one, or the path of a place. */
export type Pick = { open: string } | { make: string } | { choose: true } | { cancel: true };

const rowLook: Partial<CSSStyleDeclaration> = {
  display: 'flex',
  alignItems: 'center',
  gap: '8px',
  boxSizing: 'border-box',
  width: '100%',
  padding: '6px 8px',
  border: '0',
  background: 'none',
  color: 'inherit',
  font: 'inherit',
  textAlign: 'left',
  cursor: 'pointer',
};
const cut: Partial<CSSStyleDeclaration> = { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' };

function row(sign: keyof typeof drawings, text: string, press: () => void): HTMLElement {
  const element = make('button', rowLook, icon(sign), make('span', cut, text));
  element.title = text;
  return pressable(element, press);
}

/** A line in the list for the new folder's name. Escape removes the line and leaves the box open. */
function nameField(named: (name: string) => void): HTMLElement {
  const field = textField('新建文件夹', { flex: '1', minWidth: '0' });
  const end = (): void => void (field.value.trim() && named(field.value.trim()));
  const line = make('div', { ...rowLook, cursor: '' }, icon('folder'), field, button('新建', true, end));
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    event.stopPropagation();
    if (event.key === 'Enter') end();
    else line.remove();
  });
  return line;
}

/** Removes the box of the last step. That box stays until the next one covers it, so that nothing flickers. */
let closeLast: (() => void) | undefined;

/** One step of the picker: the pupil opens another folder, makes a new one, chooses this one or cancels. */
export function pickInWindow(title: string, { path, folders, places, news }: OpenFolder): Promise<Pick> {
  return new Promise((done) => {
    function end(answer: Pick): void {
      if ('choose' in answer || 'cancel' in answer) close();
      else closeLast = close;
      done(answer);
    }
    const list = make(
      'div',
      { flex: '1', minWidth: '0', overflow: 'auto', padding: '4px' },
      ...(news ? [make('div', { padding: '6px 8px', color: colours.error }, news)] : []),
      row('up', '上一级', () => end({ open: '..' })),
      ...folders.map((name) => row('folder', name, () => end({ open: name }))),
    );
    const sides = make(
      'div',
      { width: '34%', overflow: 'auto', padding: '4px', borderRight: '1px solid #d5e1dd' },
      ...places.map((place) => row(place.isDrive ? 'drive' : 'folder', place.name, () => end({ open: place.path }))),
    );
    // With a fixed height the line, and so the box, keeps its size when a name needs another font.
    const where = make('div', { ...cut, textOverflow: 'clip', marginBottom: '8px', lineHeight: '20px' }, path);
    const frame = { display: 'flex', width: 'min(480px, 70vw)', height: 'min(260px, 45vh)' };
    const makeNew = button('新建文件夹', false, () => {
      list.querySelector('input')?.parentElement?.remove();
      list.prepend(nameField((name) => end({ make: name })));
      list.scrollTop = 0;
      list.querySelector('input')!.focus();
    });
    makeNew.style.marginRight = 'auto';
    const choose = button('选择此文件夹', true, () => end({ choose: true }));
    const close = open(
      title,
      colours.info,
      [where, make('div', { ...frame, border: '1px solid #d5e1dd', borderRadius: '9px' }, sides, list)],
      [makeNew, choose, button('取消', false, () => end({ cancel: true }))],
    );
    where.style.width = frame.width;
    // The end of a long path tells more than its beginning.
    where.scrollLeft = where.scrollWidth;
    where.title = path;
    // A pupil who uses the keyboard goes on in the list or, if the folder has no others in it, can choose it at once.
    if (closeLast) (folders.length > 0 ? list.querySelector('button')! : choose).focus();
    closeLast?.();
    closeLast = undefined;
  });
}
