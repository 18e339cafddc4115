// The script of both dialog pages. They differ only in their colours and in the order of their buttons.
import { showMarkup } from '@kit/markup';
import { openModal } from '@kit/modal';
import { type DialogRequest, MODAL_TYPE } from '@/enum/clientUI';
import type { UIChannel as Channel } from '@/hybrid/sharedIPC/v2/clientUI';

/**
 * Outside the client's window there may be no channel. The buttons then still appear, but a click
 * reports nothing.
 */
const { UIChannel } = window as { UIChannel?: Channel };

/**
 * `markup` is parsed as markup, not set as text. If it is absent or empty, the element stays
 * empty.
 */
function add(parent: Element, tag: string, className: string, markup?: string): HTMLElement {
  const element = parent.appendChild(Object.assign(document.createElement(tag), { className }));
  if (markup) showMarkup(element, markup);
  return element;
}

/**
 * A click only reports its event to the client and leaves the box as it is.
 */
function addButton(parent: Element, className: string, event: keyof Channel['dialogEvents'], text?: string): Element {
  const button = add(parent, 'button', className, text);
  button.addEventListener('click', () => UIChannel?.dialogEvent(UIChannel.dialogEvents[event]));
  return button;
}

function runDialog({ msg, title, type, confirmBtn, closeBtn, rightCloseBtn, mask, left, skin }: DialogRequest): void {
  const { body } = document;
  body.classList.toggle('mask', Boolean(mask));
  const box = add(body, 'div', 'box');
  box.role = 'dialog';
  box.classList.toggle('alert', type === MODAL_TYPE.liveMVPShowCommonAlertView);
  // Each skin entry becomes a custom property of the box, so a key `a` sets `--a` for the style
  // sheet.
  for (const [name, colour] of Object.entries(skin ?? {})) box.style.setProperty(`--${name}`, String(colour));

  if (type === MODAL_TYPE.ImgDialog) {
    add(add(box, 'div', 'head'), 'div', 'picture');
    if (rightCloseBtn) addButton(box, 'cross', 'RightCloseBtnClick').ariaLabel = '关闭';
  } else if (title) add(box, 'h1', 'title', title);
  add(box, 'div', left ? 'content left' : 'content', msg);

  const footer = add(box, 'footer', '');
  // Without `confirmBtn` this is undefined and no button is made. Otherwise the button stands
  // first, and on the page with the class "skin" it is moved behind the close button.
  const confirm = confirmBtn && addButton(footer, 'confirm', 'ConfirmBtnClick', confirmBtn.text);
  if (closeBtn) addButton(footer, 'close', 'CloseBtnClick', closeBtn.text);
  // The button with the stronger colour belongs on the right.
  if (confirm && body.classList.contains('skin')) footer.append(confirm);
  openModal(box);
}

// A module's functions are not global, so the page's host could not call `runDialog` without this.
Object.assign(window, { runDialog });
