import { write } from '../../render/pageConsole';

const play = (action: 'send' | 'close', interactId: number) => async (): Promise<void> => {
  try {
    const answer = await window.ZI2Dodeve!.aiSignalPlayer!.playAction({ action, data: { interactId } });
    write('get aiSignalPlayer playAction result', answer);
  } catch (error) {
    write('?????????', error);
  }
};

/** Gives the page of an AI room four functions that put two questions up and take them down. */
export default function testai(): void {
  Object.assign(window, {
    ___test: play('send', 1001),
    ___testClose: play('close', 1001),
    ___test1: play('send', 1002),
    ___test1Close: play('close', 1002),
  });
}
