import { expect, test } from 'vitest';
import { windowsName } from './disk';

test.each([
  ['第1讲: 1/2?.pdf', '第1讲： 1／2？.pdf'],
  ['con', 'con_'],
  ['Nul.tar.gz', 'Nul_.tar.gz'],
  ['com1 .txt', 'com1_ .txt'],
  ['分数的认识...', '分数的认识..．'],
  ['a\tb ', 'a_b_'],
  ['.config', '.config'],
  ['console.log', 'console.log'],
])('Windows takes "%s" as "%s"', (name, taken) => expect(windowsName(name)).toBe(taken));
