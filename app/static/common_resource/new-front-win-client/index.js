// The main page without a network. Downloaded lessons will be played from here.
const name = localStorage.getItem('userName');
if (name) document.getElementById('name').textContent = `${name}，`;

document.getElementById('retry').addEventListener('click', () => window.KCefClient.invokeMethod('online', 'online'));
document.getElementById('minimize').addEventListener('click', () => window.KCefClient.invokeMethod('Mini'));
document.getElementById('quit').addEventListener('click', () => window.KCefClient.invokeMethod('ExitStudentInfo'));
