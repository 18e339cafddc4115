// What the person can do after a fault, in Chinese and in English.
import { BrowserNeeded } from '../browser/find';
import { isFull } from '../system/disk';
import { OpenElsewhere } from './claim';

type Advice = [chinese: string, english: string];

const FULL: Advice = [
  '磁盘已满，客户端不能继续。请删除一些不用的文件，再重新打开；如果问题还在，请把下面这句话告诉老师：',
  'The disk is full, and the client cannot go on. Delete some files that you do not need, and open it again. If that does not help, tell your teacher:',
];

const NO_BROWSER: Advice = [
  '这台电脑上没有能打开客户端的浏览器，或者浏览器的版本太旧。请安装最新的 Google Chrome 浏览器，再重新打开客户端；如果问题还在，请把下面这句话告诉老师：',
  'This computer has no browser that can show the client, or one that is too old. Install the latest Google Chrome, and open the client again. If that does not help, tell your teacher:',
];

const OTHER: Advice = [
  '客户端遇到问题，不能继续。请重新打开；如果问题还在，请把下面这句话告诉老师：',
  'The client cannot go on. Please open it again. If that does not help, tell your teacher:',
];

function adviceElsewhere({ computer, isTaken }: OpenElsewhere): Advice {
  const [place, where] = computer
    ? [`另一台电脑（${computer}）`, `on the computer ${computer}`]
    : ['另一台电脑', 'elsewhere'];
  return isTaken
    ? [
        `客户端后来在${place}上打开过，所以这里的已经关闭。要在这里继续，请先在那台电脑上退出，再重新打开。`,
        `The client was opened ${where} later, so it has ended here. To go on here, close it there, and open it here again.`,
      ]
    : [
        `客户端已经在${place}上打开。请先在那台电脑上退出，再在这里重新打开；如果问题还在，请把下面这句话告诉老师：`,
        `The client is open ${where}. Close it there, and open it here again. If that does not help, tell your teacher:`,
      ];
}

/** The error's own message is for the teacher, and follows the advice. */
export function adviceFor(error: Error): Advice {
  if (error instanceof OpenElsewhere) return adviceElsewhere(error);
  if (error instanceof BrowserNeeded) return NO_BROWSER;
  return isFull(error) ? FULL : OTHER;
}
