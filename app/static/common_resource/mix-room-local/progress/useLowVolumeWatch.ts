import { watch } from 'vue';
import { $toast } from '../notices';
import { pageApi } from '../page';
import { log } from './log';

const CHECK_MS = 5000;
const LOW = 10;

/** Warns if the system volume is too low to hear the teacher, once for each value. Returns a function that ends it. */
export function useLowVolumeWatch(isPaused: () => boolean): () => void {
  let last: number | undefined;

  async function check(): Promise<void> {
    const volume = (await pageApi.system?.getVolume())?.data;
    if (typeof volume !== 'number') return;
    if (volume < LOW && volume !== last) $toast({ msg: '音量过低，调大一点吧！', duration: 2000 });
    last = volume;
  }

  /** Returns a function that stops the checks. */
  function checkRegularly(): () => void {
    let timer: number | undefined;
    let isStopped = false;
    const next = (): void => {
      if (isStopped) return;
      timer = window.setTimeout(() => void check().then(next, (error) => log.warn('getVolume', error)), CHECK_MS);
    };
    next();
    return () => {
      isStopped = true;
      clearTimeout(timer);
    };
  }

  return watch(
    isPaused,
    (paused, _before, onCleanup) => {
      log.info(paused ? '暂停关闭-系统音量监听关闭调用' : '播放过程中检测：开始-系统监听音量');
      if (!paused) onCleanup(checkRegularly());
    },
    { immediate: true },
  );
}
