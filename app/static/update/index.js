/**
 * Leads the user through an upgrade by exchanging messages with the client. The update's data
 * fills the notes and offers the upgrade, a click starts the download and shows its progress, and
 * an error offers another try. What the footer shows is the page's state.
 */
const element = (id) => document.getElementById(id);
const { send, on } = window.clientMessages;

/** Shows only these of the elements below the notes. */
function show(...ids) {
  for (const one of document.querySelector('footer').children) one.hidden = !ids.includes(one.id);
}

function showPercent(percent, text) {
  element('filled').style.width = `${percent}%`;
  element('percent').textContent = `正在下载(${text}%)…`;
}

function download() {
  show('progress');
  send('UPDATE_DOWNING');
}

on('UPDATE_DATA', ({ updateInfo: { forceUpdate, content } }) => {
  // A forced update, sent as 1 or '1', puts false in the list; no element has that id, so skip
  // stays hidden.
  show('upgrade', String(forceUpdate) !== '1' && 'skip');
  if (typeof content !== 'string') return console.error('升级文案设置失败');
  const paragraph = (line, index) =>
    Object.assign(document.createElement('p'), { textContent: `${index + 1}.${line}` });
  // The text 'a-#b' becomes the paragraphs '1.a' and '2.b'. Markup in it is shown as plain text.
  element('notes').replaceChildren(...content.split('-#').map(paragraph));
});

on('UPDATE_PERCENT', (percent) => showPercent(percent, percent.toFixed(2)));

on('UPDATE_ERROR', () => {
  // A failed upgrade must not keep the pupil from class, even if it is forced.
  show('failure', 'skip');
  showPercent(0, '0');
});

element('upgrade').addEventListener('click', download);
element('retry').addEventListener('click', download);
element('skip').addEventListener('click', () => send('UPDATE_SHOW_MAIN'));
element('close').addEventListener('click', () => send('UPDATE_EXIT_APP'));

document.title = window.ZI2Dodeve.appConfig.appTitle;
// Sent last, when the handlers above are in place to receive what the client sends in reply.
send('UPDATE_PAGE_FINISH');
