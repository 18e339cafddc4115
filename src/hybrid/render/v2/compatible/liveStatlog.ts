import { BrowserViewNameAlias as View } from '@/enum/container';
import { write } from '../../pageConsole';
import type { ViewApi } from './types';

const NAME_CHECKS = 21;
const NAME_EVERY_MS = 1000;

const log = (...parts: unknown[]): void => write('==== 兼容性liveStatlog 实现 ==== ', ...parts);

/** Sends a page's statistics to the room in their order, as soon as there is a room and the view has its name. */
class LiveLog {
  private name = '';
  private hasRoom = false;
  private readonly waiting: object[] = [];

  constructor(private readonly api: ViewApi) {}

  /** Waits for the view's name, which the client sets when the page has loaded. */
  watchName(count = 1): void {
    if (count > NAME_CHECKS) return log('testCurrentIsCocos ', NAME_CHECKS, '最大检测时间完成 不检测了');
    this.name = this.api.__browserViewName__ ?? '';
    if (!this.name) {
      setTimeout(() => this.watchName(count + 1), NAME_EVERY_MS);
    } else if (this.name === View.COURSECONTAINER) {
      log('testCurrentIsCocos检测到了 可以开始兼容 ', count);
      this.flush();
    } else {
      log(`testCurrentIsCocos  name=${this.name}  有name 但不等于courseContainer, 停止`);
    }
  }

  add(record: object): void {
    this.waiting.push({ ...record });
    if (!this.hasRoom) return void this.lookForRoom();
    if (this.name && this.name !== View.COURSECONTAINER) log('不是cocos容器，但代理了liveStatlog功能 继续发送');
    this.flush();
  }

  private async lookForRoom(): Promise<void> {
    const { data } = (await this.api.bvManager.getBrowserViewInfo({ name: View.ROOM })) as { data?: { id?: number } };
    this.hasRoom ||= Boolean(data?.id);
    log(this.hasRoom ? '找到room了' : '还未找到room');
  }

  private flush(): void {
    if (!this.hasRoom || !this.name) return;
    for (const record of this.waiting.splice(0)) this.api.invokeEmitOn.emit('liveStatlog', record, View.ROOM);
  }
}

export function __liveStatlogCompatible(api: ViewApi): void {
  const env = { name: api.__browserViewName__, id: api.__containerId__, type: api.__container__ };
  if (env.type !== 'browserView' || !env.id) return log(`${JSON.stringify(env)} 不需要兼容`);
  const liveLog = new LiveLog(api);
  Object.assign(api.invokeMethod, { liveStatlog: (record: object) => liveLog.add(record) });
  liveLog.watchName();
}
