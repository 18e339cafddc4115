/**
 * Shows the logo once its image has loaded, and sends APP_RELAUNCH when restart is clicked.
 */
const logo = document.getElementById('logo');

console.log('错误提示页已打开');
logo.addEventListener('load', () => (logo.hidden = false));
logo.src = '../assets/logo.svg';

document.getElementById('restart').addEventListener('click', (event) => {
  event.preventDefault();
  window.clientMessages.send('APP_RELAUNCH');
});
