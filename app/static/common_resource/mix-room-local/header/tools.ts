// The header's screenshot and eye care.
import { taggedLog } from '@kit/classroom/log';
import { roomStore } from '@kit/classroom/store/roomStore';
import dayjs from 'dayjs';
import { ref } from 'vue';
import { $toast } from '../notices';
import { pageApi } from '../page';
import { throttle } from '@kit/throttle';

const PAUSE_MS = 2000;
/** A folder's name has 255 bytes at most, and a letter takes up to four. */
const LONGEST_NAME = 60;
const EyeCareSetting = { open: 1, close: 0, r: 255, g: 200, b: 150 } as const;
/**
 * Gives `255,200,150`.
 */
const VEIL_COLOUR = [EyeCareSetting.r, EyeCareSetting.g, EyeCareSetting.b].join(',');

const log = taggedLog('[header]');

/** Runs the work at most once in two seconds, and logs its failure. */
function sparingly(what: string, work: () => Promise<void>): () => void {
  const refuse = (waitMs: number): void => {
    log.info(`${waitMs / 1000}秒内不能连续${what}`);
    $toast('操作太频繁啦，请稍后再试');
  };
  return throttle(() => work().catch((error) => log.error(what, error)), refuse, PAUSE_MS);
}

/** Returns a path that ends with a separator, as the client expects. The name must not lead out of the folder. */
export function screenshotFolder(root: string, lessonName: string): string {
  // The slashes go first, so that dots behind them become leading dots and are removed as well:
  // `/../a` becomes `..a` and then `a`. Spreading the text cuts it by code points, so no surrogate
  // pair is split, and 60 of them take at most 240 bytes.
  const name = [...lessonName.replace(/[\\/]/g, '').replace(/^\.+/, '')].slice(0, LONGEST_NAME).join('');
  // `C:/shots/` with `Unit 1` gives `C:/shots/Unit 1\`. An empty name adds no folder and gives
  // `C:/shots/`.
  return `${root.replace(/[\\/]$/, '')}/${name && `${name}\\`}`;
}

/**
 * Asks the client for the folder, has it capture the area of the course-ware, and hands the
 * picture to the store. Refusals are logged here; a rejected call ends up in the `catch` of
 * `sparingly`.
 */
async function takeScreenshot(lessonName: string): Promise<void> {
  log.info('截图方法使用  getScreenShotPath');
  const root = await pageApi.invokeMethod?.getScreenShotPath();
  log.info('截图路径', JSON.stringify(root));
  if (!root || typeof root !== 'string') return log.warn('获取截图路径失败');
  const [saveTo, fileName] = [screenshotFolder(root, lessonName), dayjs().format('YYYYMMDDHHmmss')];
  log.info(`截图路径：${saveTo}, 截图名称：${fileName}`);
  const { left, top, width, height } = document.getElementById('courseware-block')!.getBoundingClientRect();
  const rect = { x: Math.round(left), y: Math.round(top), width, height };
  log.info(`截屏参数 x=${rect.x} y=${rect.y} width=${width} height=${height}`);
  const page = { containerType: 'browserWindow', containerName: 'room' };
  const answer = await pageApi.invokeMethod?.screenShot({ saveTo, fileName, fileType: 'PNG', rect, ...page });
  // Zero means success, despite the name of the field. No answer at all counts as a failure too.
  if (answer?.isScreenShotSuccess !== 0) return log.warn('截图保存失败');
  await Promise.all([
    roomStore.dispatch('setScreenShotAnimation', true),
    roomStore.dispatch('setScreenShotData', answer.base64),
    roomStore.dispatch('setScreenShotPath', answer.filePath),
  ]);
  log.info('截图保存成功');
}

export const useScreenshot = (lessonName: string): (() => void) => sparingly('截屏', () => takeScreenshot(lessonName));

/**
 * Offers the eye care state and its switch. The state follows the client: it changes only after an
 * answer with `errNo` 0, so a refused switch leaves the header as it was.
 */
export function useEyeCare() {
  const isEyepro = ref(false);
  // Stays false until the client has answered, so a press before that does nothing and does not
  // use up the pause.
  let supportEyepro = false;

  void pageApi.invokeMethod?.isSupportEyepro().then(({ data }) => {
    supportEyepro = Boolean(data?.IsSupport);
    log.info(supportEyepro ? '系统支持护眼模式' : '系统不支持护眼模式');
  });

  const change = sparingly('切换模式', async () => {
    const isOpen = !isEyepro.value;
    // The colour is only sent when the mode is turned on.
    const answer = await pageApi.invokeMethod?.eyeproMode(isOpen ? { isOpen, color: VEIL_COLOUR } : { isOpen });
    if (answer?.errNo !== 0) return log.error('切换模式', answer?.errMsg);
    isEyepro.value = isOpen;
    $toast(isOpen ? '护眼模式已开启' : '护眼模式已关闭');
    log.info(`顶部栏操作：${isOpen ? '开启护眼模式' : '关闭护眼模式'}`);
  });

  function toggleEyeCare(): void {
    if (supportEyepro) change();
  }

  return { isEyepro, toggleEyeCare };
}
