// The page of the class's window. The class itself runs in the view "room", which course-ware is laid over.
import '@kit/look.css';

const views = window.ZI2Dodeve?.bvManager;
const name = 'room';
const bounding = () => ({ x: 0, y: 0, width: innerWidth, height: innerHeight });

document.title = '教室';
document.body.style.background = 'var(--ground)';
if (views) {
  void views.createBrowserView({
    name,
    url: new URL(`room${location.search}`, location.href).href,
    bounding: bounding(),
  });
  addEventListener('resize', () => void views.updateBrowserView({ name, bounding: bounding() }));
} else {
  document.body.textContent = '这个页面在普通浏览器里打开了。请用客户端打开。';
}
