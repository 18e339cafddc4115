// Uses real keys and a real mouse. Simulated ones always reach their page, wherever the desktop would send real ones.
import { expect, test } from 'vitest';
import { hasDisplay, openDisplay } from '@test/support/display';
import { startTrialSchool } from '@test/support/trial/school';
import { Pupil } from './classes';

test.skipIf(!hasDisplay)('a pupil types and clicks on while toasts come and go', async () => {
  const school = await startTrialSchool();
  const display = await openDisplay();
  const pupil = await Pupil.start(school, display.name);
  const { client } = pupil;
  school.answer('/classroom/chat', {
    body: `<!doctype html><input><script>
      window.clicks = 0;
      addEventListener('mousedown', (event) => {
        if (event.target.matches('input')) return;
        clicks++;
        // A click must not take the focus from the text field.
        event.preventDefault();
      });
    </script>`,
  });
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const room = await pupil.inRoom(1);
  await client.waitFor(() => client.run(room.pageId, 'innerWidth === 1280'));
  const chat = `{ name: 'chat', url: '${pupil.roomUrl({ lessonId: 1 }, '/classroom/chat')}',
    bounding: { x: 0, y: 0, width: innerWidth, height: innerHeight } }`;
  await pupil.ask(room, `bvManager.createBrowserView(${chat})`);
  const { pageId } = await client.waitFor(async () => (await pupil.rooms())[0].views[0]);
  const inChat = (code: string) => client.run(pageId, code);
  await client.waitFor(() => {
    display.click(20, 20);
    return inChat('document.activeElement.matches("input")');
  });

  // The next toast comes as soon as the last one shows its text. Every second one ends by itself.
  await client.run(
    room.pageId,
    `void (async () => {
      for (window.toasts = 0; toasts < 8; toasts++) {
        ZI2Dodeve.clientUI.toast({ msg: 'toast '.repeat(4), duration: toasts % 2 ? 100 : 9000 });
        await new Promise((done) => setTimeout(done, 500));
      }
    })()`,
  );
  let [typed, clicks] = ['', Number(await inChat('clicks'))];
  while ((await client.run(room.pageId, 'toasts')) !== 8) {
    const text = `line ${typed.length} `;
    display.type(text);
    typed += text;
    // Clicks at the place of the toasts.
    display.click(640, 400);
    clicks++;
  }
  await expect.poll(() => inChat('document.querySelector("input").value')).toBe(typed);
  await expect.poll(() => inChat('clicks')).toBe(clicks);
  await school.close();
});
