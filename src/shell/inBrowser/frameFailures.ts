/** What the host has the browser's own error page say to the document around it. */
const FAILED = '__frameFailed';

export const TELL_FAILURE = `location.protocol === 'chrome-error:' && parent.postMessage('${FAILED}', '*')`;

/**
 * When a frame's page cannot be shown, the browser puts its error page there and tells the document around it that all
 * has loaded. The client's pages hear the truth: the frame's element gets an "error" as well, as a picture does.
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
