// The context menu of text fields. The browser's own menu would lead into the browser's settings.
import { isField } from './noBrowser';
import { EDIT_COMMANDS } from './protocol';
import type { EditCommand } from './protocol';

const LOOK = `
  :host { position: fixed; inset: auto; margin: 0; padding: 6px; border: 1px solid #d5e3de; border-radius: 10px;
    background: #fff; box-shadow: 0 6px 20px #0002; font: 14px/1.4 system-ui, sans-serif; }
  button { display: block; width: 100%; padding: 6px 28px 6px 14px; border: 0; border-radius: 6px; background: none;
    color: #22332e; font: inherit; text-align: left; cursor: pointer; }
  button:hover { background: #e9f2ef; }`;

/** The client carries out the commands, since a page may not paste by itself. */
export function offerFieldMenu(edit: (command: EditCommand) => void): void {
  addEventListener('contextmenu', (event) => {
    if (isField(event.composedPath()[0])) open(event.clientX, event.clientY, edit);
  });
}

function open(x: number, y: number, edit: (command: EditCommand) => void): void {
  const menu = document.createElement('div');
  // A popover lies over everything and closes with the next click elsewhere.
  menu.popover = 'auto';
  menu.addEventListener('toggle', ({ newState }) => newState === 'closed' && menu.remove());
  // The field keeps its focus and its selection.
  menu.addEventListener('mousedown', (event) => event.preventDefault());
  const root = menu.attachShadow({ mode: 'closed' });
  const style = new CSSStyleSheet();
  style.replaceSync(LOOK);
  root.adoptedStyleSheets = [style];
  for (const [command, text] of Object.entries(EDIT_COMMANDS)) {
    const button = document.createElement('button');
    button.textContent = text;
    button.addEventListener('click', () => {
      menu.hidePopover();
      edit(command as EditCommand);
    });
    root.append(button);
  }
  document.documentElement.append(menu);
  menu.showPopover();
  const { width, height } = menu.getBoundingClientRect();
  menu.style.left = `${Math.min(x, innerWidth - width)}px`;
  menu.style.top = `${Math.min(y, innerHeight - height)}px`;
}
