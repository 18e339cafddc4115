const LIT_MS = 100;

/** Flashes over a part of the page like a camera. Settles when the flash is gone, so that no picture shows it. */
export async function flash({ left, top, width, height }: DOMRect): Promise<void> {
  const light = document.createElement('div');
  light.style.cssText = `position: fixed; left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px;
    z-index: 9999; background: white; opacity: 0.8; pointer-events: none;`;
  document.body.append(light);
  const fading = light.animate({ opacity: 0 }, { delay: LIT_MS, duration: 100, fill: 'forwards' });
  await fading.finished;
  light.remove();
}
