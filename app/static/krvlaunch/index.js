// The bar shows that something is going on; it never arrives, since the window closes when the home page is there.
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
