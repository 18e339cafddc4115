// What the client runs and lays over in the home page. Values go into scripts as JSON alone.

/** The window has no frame: the page's header moves it, but not the header's buttons. */
export const dragStyle = `
.win-header, .header-bg, #playerToolTopbar .lesson-name { app-region: drag; }
header .left, .header .left, .win-header .left, .win-header .operate-item { app-region: no-drag; }
`;

/** A maximised window stays where it is. */
export const notMovable = `
.win-header, .header-bg, header .left, .win-header .operate-item, .win-header .left, #playerToolTopbar .lesson-name {
  app-region: no-drag;
}`;

/** Tells the client when the page's network goes and comes. */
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
