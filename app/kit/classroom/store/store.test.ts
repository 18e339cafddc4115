// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { ClassWindow } from '@test/support/classWindow';
import { field } from './builder';

/**
 * The imports are dynamic because `roomStore` is created while its module loads, which must not
 * happen before `page` calls this.
 */
const load = async () => ({ ...(await import('./classroomStore')), ...(await import('./roomStore')) });

test('both stores convert what they are given, and show a payload that repeats as a change', async () => {
  const { classroomStore, roomStore } = await new ClassWindow().page('/', load);
  for (const store of [classroomStore, roomStore]) {
    await store.dispatch('setMciroLevel', '7');
    await expect(store.dispatch('setMicroLevel', '8'), 'the name of a mutation only').rejects.toThrow(TypeError);
    await store.dispatch('hotChat/SET_DISPLAY_CHAT_TIME', 3);
    expect(store.getters).toMatchObject({ microLevel: 7, 'hotChat/DISPLAY_CHAT_TIME': 3000 });
    // The state itself becomes the next payload, so the marker is all that can differ afterwards.
    const before = store.state.currentStageData;
    await store.dispatch('updateStageData', before);
    expect(store.state.currentStageData.changed).not.toBe(before.changed);
    await store.dispatch('setEnergyData', { score: 1 });
  }
  // The loop has dispatched 'setEnergyData' once to each store. Only the class store flips its
  // toggle.
  expect([classroomStore.state.energyDataToggle, roomStore.state.energyDataToggle]).toEqual([true, false]);
  // The same score again flips the toggle back from true to false, so an equal payload still shows
  // as a change.
  await classroomStore.dispatch('setEnergyData', { score: 1 });
  expect(classroomStore.state).toMatchObject({ energyData: { score: 1 }, energyDataToggle: false, credit: 0 });
});

// Only the room's path together with "FHD" gives 'ultra'. Another definition, text that cannot be
// parsed and another path all end at 'high'.
test.each([
  ['/mix-room-live/room', '{"default":"FHD"}', 'ultra'],
  ['/mix-room-live/room', '{"default":"4K"}', 'high'],
  ['/mix-room-live/room', 'no JSON', 'high'],
  ['/mix-room-live/chat', '{"default":"FHD"}', 'high'],
])('%s with the definition %s starts at "%s"', async (path, definition, isRtmpQuality) => {
  const CommonData = {
    getMixRoomVideoInfo: () => ({ definition }),
    // The text 'undefined' has to end as a credit of 0, not as NaN.
    getCredit: () => 'undefined',
    getIsPowerMode: () => 1,
  };
  const { classroomStore } = await new ClassWindow().page(path, load, { CommonData });
  expect(classroomStore.state).toMatchObject({ isRtmpQuality, credit: 0, isPowerMode: false });
});

test('a module that is registered twice is warned of, and registered', async () => {
  const window = new ClassWindow();
  const { classroomStore: store } = await window.page('/', load);
  store.registerModule('ui.more', { n: field(1) });
  // 'ui.more' and ['ui', 'more'] name the same nested module. The later registration wins, so `n`
  // is 2.
  store.registerModule(['ui', 'more'], { n: field(2) });
  expect(window.lines.filter((line) => line.includes('警告'))).toEqual(['[store]:警告: ui,more已经被注册过']);
  expect(store.state.ui).toMatchObject({ more: { n: 2 } });
});
