// The page of the class's window. The class itself runs in the view "room", and the course-ware in views above that.
import '@kit/look.css';
import { client } from './client';
import { ROOM_SHOWN } from './wire';

const name = 'room';

function openRoom({ bvManager, invokeEmitOn, invokeMethod }: typeof client): void {
  const fill = (): void =>
    void bvManager.updateBrowserView({ name, bounding: { x: 0, y: 0, width: innerWidth, height: innerHeight } });
  document.querySelector('button')!.addEventListener('click', () => void invokeMethod.exitClassRoom());
  // The view is small until it has loaded. Otherwise its error page could cover the only button for leaving.
  invokeEmitOn.on(ROOM_SHOWN, () => {
    fill();
    addEventListener('resize', fill);
  });
  // The kit recognises by this path the page that leaves the class after all others have cleaned up.
  const url = new URL(`../mix-room-live/room${location.search}`, location.href).href;
  void bvManager.createBrowserView({ name, url, bounding: { x: 0, y: 0, width: 1, height: 1 } });
}

if (window.ZI2Dodeve) openRoom(client);
else document.body.textContent = '这个页面在普通浏览器里打开了。请用客户端打开。';
