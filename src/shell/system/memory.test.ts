import { expect, test } from 'vitest';
import { memoryInList } from './memory';

test('the list of Windows tells the memory of each process, however its digits are grouped', () => {
  const list = [
    '"System Idle Process","0","Services","0","8 K"',
    // Chinese words come in another code page than the digits.
    '"\xce\xa2\xd0\xc5.exe","812","\xbf\xd8\xd6\xc6\xcc\xa8","1","81,300 K"',
    '"chrome.exe","4321","RDP-Tcp#0","2","1.204.112 K"',
    '"msedge.exe","5000","Console","1","81\xa0300 K"',
    '',
  ];
  expect([...memoryInList(list.join('\r\n'))]).toEqual([
    [0, 8],
    [812, 81_300],
    [4321, 1_204_112],
    [5000, 81_300],
  ]);
});
