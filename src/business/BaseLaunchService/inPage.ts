// Styles and scripts that the client adds to the home page. Values enter scripts only as JSON.

/** The window has no frame. The pupil moves it by the page's header, except by the buttons there. */
export const dragStyle = `
.win-header, .header-bg, #playerToolTopbar .lesson-name { app-region: drag; }
header .left, .header .left, .win-header .left, .win-header .operate-item { app-region: no-drag; }
`;

/** Keeps the pupil from moving a maximised window. */
export const notMovable = `
.win-header, .header-bg, header .left, .win-header .operate-item, .win-header .left, #playerToolTopbar .lesson-name {
  app-region: no-drag;
}`;

/** Tells the client when the page goes offline or online. */
export const networkScript = `
(() => {
  const tell = (name) => window.KCefClient?.invokeMethod?.(name, name);
  for (const name of ['online', 'offline']) addEventListener(name, () => tell(name));
})()`;

/** Gives the plug-ins of the page the handle of its window, once they have had time to load. */
export function handleScript(hwnd: number, version: string): string {
  const message = JSON.stringify({ method: 'setHwnd', parameters: { hwnd }, callback: 'openImgDir' });
  return `
(() => {
  if (!window.localStorage) return;
  localStorage.setItem('versionName', ${JSON.stringify(version)});
  setTimeout(() => {
    for (const plugin of document.querySelectorAll('embed[id]')) plugin.postMessage?.(${JSON.stringify(message)});
  }, 3000);
})()`;
}
