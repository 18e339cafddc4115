import { expect, test } from 'vitest';
import { audibleVolume } from './volume';

test('a system that is slow to tell its volume is asked again only once it has answered', async () => {
  const answers: ((volume: number) => void)[] = [];
  const volume = {
    get: () => new Promise<number>((answer) => answers.push(answer)),
    set: () => Promise.resolve(),
  };
  const ask = () => audibleVolume(volume);
  const early = [ask(), ask()];
  await expect.poll(() => answers).toHaveLength(1);
  early.push(ask());
  answers[0](40);
  expect(await Promise.all(early)).toEqual([40, 40, 40]);
  const later = ask();
  await expect.poll(() => answers).toHaveLength(2);
  answers[1](60);
  expect(await later).toBe(60);
});
