let lastNumber = 0;

/** Answers or tells something: pages get each message as JSON text. */
export function tellPage(embed: HTMLEmbedElement, callback: string, parameters: object): void {
  embed.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ callback, parameters }) }));
}

/**
 * Shows a picture where the embed lies, at its size, whatever that becomes. The mouse still finds the embed. The browser
 * itself does the following.
 */
export function cover(embed: HTMLEmbedElement, picture: HTMLElement): void {
  const anchor = embed.style.getPropertyValue('anchor-name') || `--plug-in-${++lastNumber}`;
  embed.style.setProperty('anchor-name', anchor);
  picture.style.cssText = `position: absolute; position-anchor: ${anchor}; position-area: center; width: 100%;
    height: 100%; margin: 0; background: black; object-fit: contain; pointer-events: none;`;
  embed.after(picture);
}

/** Of a covering picture only this part, in its own shape: in margins the browser would show what lies around it. */
export function showPart(picture: HTMLElement, part: readonly unknown[]): void {
  const [x, y, width, height] = part.map(Number);
  const shape = width / height;
  picture.style.setProperty('object-view-box', `xywh(${x}px ${y}px ${width}px ${height}px)`);
  picture.style.width = `min(anchor-size(width), anchor-size(height) * ${shape})`;
  picture.style.height = 'auto';
  picture.style.aspectRatio = String(shape);
}

/** Calls once the embed has left its page. */
export function whenRemoved(embed: HTMLEmbedElement, end: () => void): void {
  const observer = new ResizeObserver(() => {
    if (embed.isConnected) return;
    observer.disconnect();
    end();
  });
  observer.observe(embed);
}
