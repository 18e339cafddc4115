// The demo school's own room, which is a page application, used as by a pupil.
import { expect, test } from 'vitest';
import { schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { expectPageFault, pageFaults } from '@test/support/tracks';
import { Pupil } from './classes';

const school = await schoolOfFile();

test('a pupil signs in, enters the room, talks with a view in it, changes rooms and leaves', async () => {
  const pupil = await Pupil.start(school);
  const { client } = pupil;
  const home = new Person(client, pupil.home.pageId);
  await home.types('手机号', '13800000001');
  await home.clicks({ role: 'button', name: '登录' });
  await home.sees('退出登录');
  await home.clicks('空教室');

  const room = new Person(client, (await pupil.inRoom(1)).pageId);
  await room.sees('直播教室 · 1 号');
  await room.clicks('新建画面');
  // Asks anew at each call, so the polls below see views come and go.
  const views = async () => (await pupil.rooms())[0].views;
  // The list is empty until the new view is there, so this waits for its first entry before taking
  // the page id.
  const view = new Person(client, (await client.waitFor(async () => (await views())[0])).pageId);
  await view.clicks('回复教室');
  await room.sees('画面 1：收到！');
  await room.clicks('打招呼');
  await view.sees('教室说：你好！');
  await room.clicks('关闭');
  await expect.poll(views).toEqual([]);

  await room.clicks('换到 2 号教室');
  // The second room is looked up again, since its page is not taken to be the one that "room"
  // stands for.
  await new Person(client, (await pupil.inRoom(2)).pageId).clicks('离开教室');
  await pupil.atHome();
});

test('a road is told of errors in a page, and of warnings from Vue', async () => {
  const pupil = await Pupil.start(school);
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const { pageId } = await pupil.inRoom(1);
  await new Person(pupil.client, pageId).sees('黑板');
  // Each key is the text to expect, each value the code that causes it. The code only starts the
  // error or discards its result, so run() itself succeeds. Mounting the application a second time
  // makes Vue warn.
  const faults = {
    'Error: thrown': 'setTimeout(() => { throw new Error("thrown"); })',
    'Error: rejected': 'void Promise.reject(new Error("rejected"))',
    'has already been mounted': 'void document.querySelector("#app").__vue_app__.mount(document.createElement("div"))',
  };
  for (const [text, code] of Object.entries(faults)) {
    // The text is announced before the code runs, because the fault may arrive at any time after
    // that.
    expectPageFault(text);
    await pupil.client.run(pageId, code);
    await expect.poll(() => pageFaults.join('\n')).toContain(text);
  }
});
