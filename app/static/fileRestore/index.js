/**
 * Shows how a download of files proceeds, driven by messages from the client. The total has to
 * arrive first, because each file's message divides by it to set the bar's width. The last message
 * swaps the bar for the restart button.
 */
const element = (id) => document.getElementById(id);
const { send, on } = window.clientMessages;
let count = 0;

element('logo').src = '../assets/logo.svg';
element('tip').src = '../assets/tip.svg';
document.title = window.ZI2Dodeve.appConfig.appTitle;

on('getFileNum', (number) => {
  count = number;
  element('count').textContent = number;
});

on('getFiletName', (name) => (element('status').textContent = `正在获取：${name}`));

on('getFileDownloadList', ({ num, fileName }) => {
  // The file number counts from 0: with 10 files, number 4 is shown as the fifth and fills 50%.
  const place = num + 1;
  element('status').textContent = `正在为你更新：第${place}个文件，${fileName}`;
  element('filled').style.width = `${(place / count) * 100}%`;
});

on('downloadFinish', () => {
  element('line').hidden = true;
  element('status').hidden = true;
  element('restart').hidden = false;
});

element('restart').addEventListener('click', () => {
  try {
    send('fileRestoreFinish');
  } catch (error) {
    console.error(error);
  }
});
