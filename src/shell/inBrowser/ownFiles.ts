/** Returns the file that a "data:" address contains, or undefined if the address is damaged. */
function fileIn(address: string): Blob | undefined {
  const [, type, isBase64, text = ''] = /^data:(.*?)(;base64)?,(.*)$/is.exec(address) ?? [];
  // Pages often write tables without encoding them, so a per cent sign may stand for itself.
  const content = text.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
  try {
    const bytes = isBase64 ? atob(content) : content;
    return new Blob([Uint8Array.from(bytes, (byte) => byte.charCodeAt(0))], { type });
  } catch {
    return undefined;
  }
}

function giveAddress(link: HTMLAnchorElement): void {
  const file = link.hasAttribute('download') && link.protocol === 'data:' && fileIn(link.href);
  if (file) link.href = URL.createObjectURL(file);
}

/**
 * A page saves a file that it has made itself, a drawing for example, through a link whose address contains the whole
 * file. The browser does not say which page such a download belongs to, so the window refuses it. Here the link gets a
 * "blob:" address instead, which names the page's origin.
 */
export function letSaveOwnFiles(): void {
  // The page's own listeners run before this one, and may create the file.
  addEventListener('click', (event) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
    if (link) giveAddress(link);
  });
  // Scripts can also click a link that is in no document; no listener gets that click.
  const click = Reflect.get<HTMLElement, 'click'>(HTMLElement.prototype, 'click');
  HTMLAnchorElement.prototype.click = function () {
    giveAddress(this);
    click.call(this);
  };
}
