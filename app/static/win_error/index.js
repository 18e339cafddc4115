// Calls the host's ErrorExit method when the exit button is clicked.
document.getElementById('exit').addEventListener('click', () => window.KCefClient.invokeMethod('ErrorExit'));
