/** The message that the browser's error page sends to the document around it. The host runs the script for it there. */
const FAILED = '__frameFailed';

export const TELL_FAILURE = `location.protocol === 'chrome-error:' && parent.postMessage('${FAILED}', '*')`;

/**
 * When a frame's page cannot be shown, the browser loads its error page there and tells the document around it only
 * that the frame has loaded. Here the frame's element gets an "error" event as well, as an image does.
 */
export function hearFrameFailures(): void {
  const hear = (event: MessageEvent): void => {
    if (event.data !== FAILED) return;
    event.stopImmediatePropagation();
    const frames = [...document.querySelectorAll('iframe')];
    frames.find(({ contentWindow }) => contentWindow === event.source)?.dispatchEvent(new Event('error'));
  };
  addEventListener('message', hear, true);
}
