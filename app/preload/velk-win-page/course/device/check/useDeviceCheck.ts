// The state of the device check before class, and what is stored about it.
import dayjs from 'dayjs';
import { computed, inject, type InjectionKey, provide, reactive, ref } from 'vue';
import { eventBus } from '../../../shell/eventBus';
import { pageStorage } from '../../../shell/storage';
import { setDeviceTested } from '../deviceTested';
import { log } from '../log';
import { checkItems, TestDevice, TestProgress, TestStatus } from './checkItems';

const testQueue: readonly TestDevice[] = Object.values(TestDevice);

/**
 * Without a record, 'null' is parsed and the null falls through to the default. Numbers and
 * strings are rejected too, since the caller spreads the result.
 */
function lastCheck(): object {
  try {
    const stored: unknown = JSON.parse(pageStorage.get('ENG_DEVICE_CHECK') ?? 'null');
    if (stored && typeof stored === 'object') return stored;
  } catch {
    // A record that cannot be read counts as none.
  }
  return { flag: 'true' };
}

function rememberCheck(): void {
  // The old record is spread first, so today's day and `checked` win while its other fields
  // survive.
  const check = { ...lastCheck(), expiry: dayjs().format('YYYYMMDD'), checked: 'true' };
  pageStorage.set('ENG_DEVICE_CHECK', JSON.stringify(check));
}

export function createDeviceCheck(leave: () => void) {
  const testPorgress = ref<TestProgress>(TestProgress.NOT_TEST);
  // Indexed by the number of the device.
  const deviceTestStatus = reactive<TestStatus[]>(testQueue.map(() => TestStatus.NOT_TEST));
  const curTestDevice = ref<TestDevice>(TestDevice.SPEKER);
  /** The devices that are tested after the current one. */
  let waiting: TestDevice[] = [];

  // Follows the order of the queue: the statuses 3, 2, 3 give devices 0 and 2.
  const failed = computed(() => testQueue.filter((device) => deviceTestStatus[device] === TestStatus.FAILED));
  // An empty `failed` is not enough, as it is also empty before anything has been tested.
  const isPassed = computed(() => testPorgress.value === TestProgress.TESTED && failed.value.length === 0);
  const title = computed(() =>
    testPorgress.value === TestProgress.TESTED && !isPassed.value ? '很遗憾，设备检测未通过！' : '设备检测',
  );

  // The list must not be empty, as its first entry becomes the current device. The rest is a new
  // array, so `advance` can shift it without changing `testQueue`.
  function test([first, ...others]: readonly TestDevice[]): void {
    curTestDevice.value = first;
    waiting = others;
    testPorgress.value = TestProgress.TESTING;
  }

  function begin(): void {
    log('【设备检测】点击开始检测打点');
    test(testQueue);
  }

  function reTestFail(): void {
    log('【设备检测】点击检测异常项打点');
    // The queue is fixed at this moment. `failed` shrinks as the steps change the statuses, but
    // `waiting` does not.
    test(failed.value);
  }

  function advance(): void {
    const next = waiting.shift();
    // Compared with undefined because 0 is a valid device.
    if (next !== undefined) {
      curTestDevice.value = next;
      return;
    }
    // Set before the log line, since `isPassed` is false until then.
    testPorgress.value = TestProgress.TESTED;
    log(`【设备检测】检测结果（${isPassed.value ? '通过' : '异常'}）页展现打点`);
  }

  // Applies to the current device, so a step must call it before `advance`.
  const modifyStatus = (status: TestStatus): void => void (deviceTestStatus[curTestDevice.value] = status);

  function closingLine(): string | undefined {
    if (testPorgress.value === TestProgress.TESTED) {
      return `【设备检测】在检测结果${isPassed.value ? '正常' : '异常'}页面关闭打点`;
    }
    // The check has not begun, so no device's line applies.
    if (testPorgress.value === TestProgress.NOT_TEST) return undefined;
    const { closed, closedFailed } = checkItems[curTestDevice.value].lines;
    return deviceTestStatus[curTestDevice.value] === TestStatus.FAILED ? closedFailed : closed;
  }

  /** A passed check counts as done, however it is closed. */
  function close(): void {
    log('【设备检测】关闭设备检测');
    // The open step listens for this event, stops its device and ignores starts that are still
    // running.
    eventBus.$emit('closeDeviceTest');
    if (isPassed.value) {
      setDeviceTested();
      eventBus.$emit('checkDeviceFinish');
    }
    const line = closingLine();
    if (line) log(line);
    leave();
  }

  /** The check counts as done even if a device has failed, since the pupil knows about it. */
  function finish(): void {
    log(isPassed.value ? '【设备检测】正常结果页完成点击打点' : '【设备检测】异常结果页完成打点');
    // Done before `close`, so both records are stored by the time `leave` runs.
    setDeviceTested();
    rememberCheck();
    close();
    // For a passed check `close` has already sent this event, so sending it only for a failed one
    // tells the course exactly once.
    if (!isPassed.value) eventBus.$emit('checkDeviceFinish');
  }

  return {
    ...{ title, testPorgress, testQueue, deviceTestStatus, curTestDevice, failed },
    ...{ begin, advance, modifyStatus, reTestFail, finish, close },
  };
}

export type DeviceCheck = ReturnType<typeof createDeviceCheck>;

/**
 * Vue accepts a plain string as a key. The cast only adds the type, so that `inject` returns a
 * `DeviceCheck`.
 */
const CHECK = 'deviceCheck' as unknown as InjectionKey<DeviceCheck>;

/**
 * Must run during the setup of a component above the steps, or `useDeviceCheck` finds nothing to
 * inject.
 */
export const provideDeviceCheck = (check: DeviceCheck): void => provide(CHECK, check);

/** For the views inside the wizard. */
export const useDeviceCheck = (): DeviceCheck => inject(CHECK)!;
