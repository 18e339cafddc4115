let lastNumber = 0;

/** Sends the page an answer or an event. Pages get each message as JSON text. */
export function tellPage(embed: HTMLEmbedElement, callback: string, parameters: object): void {
  embed.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ callback, parameters }) }));
}

/**
 * Lays a picture over the embed and keeps it there when the embed moves or changes its size, which the browser does by
 * itself. Clicks still reach the embed.
 */
export function cover(embed: HTMLEmbedElement, picture: HTMLElement): void {
  const anchor = embed.style.getPropertyValue('anchor-name') || `--plug-in-${++lastNumber}`;
  embed.style.setProperty('anchor-name', anchor);
  picture.style.cssText = `position: absolute; position-anchor: ${anchor}; position-area: center; width: 100%;
    height: 100%; margin: 0; background: black; object-fit: contain; pointer-events: none;`;
  embed.after(picture);
}

/** Shows only this part of a covering picture, in its own proportions: margins would show what lies around the part. */
export function showPart(picture: HTMLElement, part: readonly unknown[]): void {
  const [x, y, width, height] = part.map(Number);
  const shape = width / height;
  picture.style.setProperty('object-view-box', `xywh(${x}px ${y}px ${width}px ${height}px)`);
  picture.style.width = `min(anchor-size(width), anchor-size(height) * ${shape})`;
  picture.style.height = 'auto';
  picture.style.aspectRatio = String(shape);
}

/** Calls back when the embed has been removed from its page. */
export function whenRemoved(embed: HTMLEmbedElement, end: () => void): void {
  const observer = new ResizeObserver(() => {
    if (embed.isConnected) return;
    observer.disconnect();
    end();
  });
  observer.observe(embed);
}
