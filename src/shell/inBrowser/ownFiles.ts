/** The file that an address holds in itself, or nothing when it is damaged. */
function fileIn(address: string): Blob | undefined {
  const [, type, isBase64, text = ''] = /^data:(.*?)(;base64)?,(.*)$/is.exec(address) ?? [];
  // Tables are often written as they are: their per cent signs stand for themselves.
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
 * A page saves what it has made itself, a drawing for example, by a link that holds the whole file. The browser does not
 * say whose link that is, so the window refuses it. An address that the browser makes for the file names its page.
 */
export function letSaveOwnFiles(): void {
  // The page may make the file in its own listeners.
  addEventListener('click', (event) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
    if (link) giveAddress(link);
  });
  // Links that lie in no document are clicked by scripts only, and nobody else hears of it.
  const click = Reflect.get<HTMLElement, 'click'>(HTMLElement.prototype, 'click');
  HTMLAnchorElement.prototype.click = function () {
    giveAddress(this);
    click.call(this);
  };
}
