// What the client lays into the page of a first-generation room after each load.

export const flatStyle = '* { z-index: 0; }';

/** The lesson's name moves the window, the header around it does not. */
export const dragStyle = `
.lesson-name { app-region: drag; }
.win-header, .header-bg, .header .left, header .left, .win-header .operate-item, .win-header .left,
#playerToolTopbar .lesson-name { app-region: no-drag; }`;

/**
 * The pages' own buttons for the full screen. The window follows its page there by itself, and any change of its place
 * or state on the way would end the page's full screen. Pages of other hosts have no window to ask.
 */
export const fullScreenButtons = `(() => {
  const own = window.KCefClient?.currentWindow;
  if (!own) return;
  const toggle = async () => {
    if (!document.fullscreenElement) {
      await document.documentElement.requestFullscreen();
      own.setResizable(true);
      return;
    }
    await document.exitFullscreen();
    own.setFullScreen(false);
    own.setResizable(false);
    own.center();
    own.focus();
  };
  for (const selector of ['.tovrel-enlarge', '.full-screen', '#playerFullScreenBtn']) {
    document.querySelector(selector)?.addEventListener('click', () => toggle().catch(console.error), true);
  }
})()`;
