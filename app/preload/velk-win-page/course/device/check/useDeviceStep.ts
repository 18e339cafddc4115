// What the steps have in common: list the devices, start one, let the pupil choose another, and take the answer.
import { computed, nextTick, onMounted, onScopeDispose, ref, shallowRef } from 'vue';
import { onBus } from '../../../shell/eventBus';
import { pageStorage } from '../../../shell/storage';
import { homeAppStore } from '../../../shell/store';
import { $toast } from '../../../shell/widgets/toast';
import type { DeviceEntry } from '../deviceList';
import { log, logFailure } from '../log';
import { type DeviceResult, MediaDeviceHelper } from '../MediaDeviceHelper';
import { sendDeviceChoice } from '../sendDeviceChoice';
import { checkItems, TestDevice, TestStatus } from './checkItems';
import { useDeviceCheck } from './useDeviceCheck';

interface Operations {
  /** The step stays covered until this ends. `chosen` is missing if there is no device. */
  start: (chosen?: DeviceEntry) => unknown;
  stop: () => unknown;
  switchTo: (id: string) => DeviceResult | Promise<DeviceResult>;
}

export function useDeviceStep(device: TestDevice, { start, stop, switchTo }: Operations) {
  const { getters } = homeAppStore;
  const check = useDeviceCheck();
  const item = checkItems[device];
  const list = shallowRef<DeviceEntry[]>([]);
  const selectId = ref('');
  const isLoading = ref(true);
  const isFailed = computed(() => check.deviceTestStatus[device] === TestStatus.FAILED);

  /** The number of the latest start. Earlier starts may still be running when the pupil answers or leaves the step. */
  let run = 0;

  function end(): void {
    run++;
    stop();
  }

  const chosen = () => list.value.find(({ id }) => id === selectId.value);

  /** On macOS the browser's ids change, so no camera is remembered there. */
  const isKept = device !== TestDevice.CAMERA || !getters.isMac;

  function select(id: string): void {
    selectId.value = id;
    if (id && isKept) pageStorage.set(item.storageKey, id);
  }

  async function startChosen(own: number): Promise<void> {
    await start(chosen());
    if (own === run) isLoading.value = false;
  }

  async function test(): Promise<void> {
    const own = ++run;
    MediaDeviceHelper.initSDK();
    try {
      const { data } = await MediaDeviceHelper.getDeviceList(getters.isMac);
      if (own !== run) return;
      list.value = data[item.devices];
      select(data[item.byDefault] || (list.value[0]?.id ?? ''));
      await startChosen(own);
    } catch (error) {
      if (own !== run) return;
      logFailure('【设备检测】检测错误：', error);
      isLoading.value = false;
    }
    if (own === run && item.lines.shown) log(item.lines.shown);
  }

  async function choose(id: string): Promise<void> {
    if (!id || id === selectId.value) return;
    end();
    const own = run;
    isLoading.value = true;
    const { errNo, errMsg } = await switchTo(id);
    if (own !== run) return;
    if (errNo === 0) {
      select(id);
      if (device === TestDevice.CAMERA && isKept) pageStorage.set('cameraName', chosen()!.name);
      sendDeviceChoice(id, item.kind);
    } else {
      log(`${item.lines.switchFailed}${errMsg}`);
      // The previous device stays in use.
      $toast({ msg: '切换失败，请换一个设备试试' });
    }
    await startChosen(own).catch(() => own === run && (isLoading.value = false));
  }

  function answer(isUsable: boolean): void {
    end();
    check.modifyStatus(isUsable ? TestStatus.SUCCESSED : TestStatus.FAILED);
    log(isUsable ? item.lines.usable : item.lines.unusable);
    log(`【设备检测】点击了设备${isUsable ? '' : '不'}可用`);
    if (isUsable) check.advance();
    else log(item.lines.failureShown);
  }

  function moveOn(): void {
    log(item.lines.movedOn);
    check.advance();
  }

  async function retry(): Promise<void> {
    log(item.lines.retried);
    check.modifyStatus(TestStatus.TESTING);
    isLoading.value = true;
    list.value = [];
    // The camera needs its element on the page.
    await nextTick();
    await test();
  }

  check.modifyStatus(TestStatus.TESTING);
  onBus('closeDeviceTest', end);
  onMounted(test);
  onScopeDispose(end);

  return { item, list, selectId, isLoading, isFailed, choose, answer, moveOn, retry };
}

export type DeviceStep = ReturnType<typeof useDeviceStep>;
