declare global {
  interface Window {
    /** The top frame's console, which its frames write to. */
    _console?: Console;
  }
}

/**
 * Frames of the page's own origin show the navigator of the frame around them and write to the console of the top frame.
 * Frames of other origins cannot reach these; the log of the pages has their lines all the same.
 */
export function joinFrames(): void {
  if (window.top === window) {
    window._console = console;
    return;
  }
  try {
    const { navigator } = window.parent;
    const { _console } = window.top as Window;
    Object.defineProperty(window, 'navigator', { configurable: true, get: () => navigator });
    if (_console) window.console = _console;
  } catch {
    // Another origin's.
  }
}
