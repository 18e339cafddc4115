/*
 * Runs stage switches against the real store and event hub. Listeners and the stage outlive a
 * test, so both are reset before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { eventHub } from '@/utils/events';
import { clearListener, getNowStage, onPCStageChange, PCStageSwitch } from './stage';

beforeEach(() => {
  clearListener();
  memoryData.set(MemoryKey.PCStage, undefined);
});

test('the first switch is announced, also to the stage that counted before; a repeated one is not', async () => {
  const [listener, onBus] = [vi.fn(), vi.fn()];
  onPCStageChange(listener);
  eventHub.once('PC_STAGE_LAUNCH_PAGE', onBus);
  // This is only the fallback: the store still holds `undefined`, and the switch compares with
  // that, so the first one counts as a change.
  expect(getNowStage()).toBe(PC_STAGE_ENUM.LAUNCH_PAGE);
  await PCStageSwitch(PC_STAGE_ENUM.LAUNCH_PAGE, { from: 1 });
  await PCStageSwitch(PC_STAGE_ENUM.LAUNCH_PAGE, { from: 2 });
  expect(listener.mock.calls).toEqual([['LAUNCH_PAGE', { from: 1 }]]);
  expect(onBus.mock.calls).toEqual([[{ from: 1 }]]);
});

test('a switch within a listener is complete before the next listener hears of the first', async () => {
  const heard: string[] = [];
  onPCStageChange((stage) => (stage === 'one' ? PCStageSwitch('two') : undefined));
  onPCStageChange((stage) => heard.push(`${stage} in ${getNowStage()}`));
  await PCStageSwitch('one');
  // The inner switch finishes its own loop before the outer loop goes on, so 'one' is heard when
  // the stage is already 'two'.
  expect(heard).toEqual(['two in two', 'one in two']);
});

test('the failure of a listener reaches the one who switched; the stage stays', async () => {
  const later = vi.fn();
  onPCStageChange(() => {
    throw new Error('broken');
  });
  onPCStageChange(later);
  await expect(PCStageSwitch('next')).rejects.toThrow('broken');
  // The stage is stored before the loop over the listeners, and the throw ends that loop.
  expect([getNowStage(), later.mock.calls]).toEqual(['next', []]);
});
