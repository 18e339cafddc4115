// The bar only shows that the client is starting. It never fills up: the window closes when the home page has loaded. It
// moves in steps, since a slow computer would draw a smooth bar in the time that it needs for the home page.
const filled = document.getElementById('filled');
let progress = 0;

console.log('启动页已打开');
document.getElementById('picture').src = 'launch.svg';

const timer = setInterval(() => {
  progress += Math.random() * 50;
  if (progress > 95) {
    progress = 98;
    clearInterval(timer);
  }
  filled.style.width = `${progress}%`;
}, 500);
