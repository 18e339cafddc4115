// The life of a framed page: loading, the messages that it may send, and its end.
import { ref } from 'vue';
import { MIXED_ROOM } from '@kit/playback/lessons';
import { getUrlParam } from '@kit/query';
import { isSchoolAddress } from '@kit/school';
import { conf } from '../conf';
import { enterClassroom } from '../enterClassroom';
import { eventBus } from '../eventBus';
import { router } from '../router';
import { appendQuery } from '../utils';
import { $toast } from '../widgets/toast';
import { FrameLoad } from './FrameLoad';

/** Only web addresses may go into a frame: a script address would run with the rights of the home page. */
export const isWebAddress = (url: unknown): url is string =>
  typeof url === 'string' && /^https?:\/\//i.test(url) && URL.canParse(url);

function frameAddress(loadUrl: string): string {
  const isTestSetUp = getUrlParam('__tips__') === '1';
  return appendQuery(loadUrl, { ...(isTestSetUp && { __tips__: 1 }), timeStamp: Date.now() });
}

interface Message {
  action?: unknown;
  operate?: unknown;
  url?: unknown;
  options?: { integrateRoomCheck?: unknown };
}

function openPlayback({ url, options }: Message): void {
  if (Number(options?.integrateRoomCheck) !== MIXED_ROOM)
    return void $toast({ msg: '不支持此类直播间，请联系辅导老师吧～' });
  const roomUrl = typeof url === 'string' ? url : '';
  enterClassroom({ type: 1, courseId: '', lessonId: '', isIntegrateRoom: true, roomUrl });
}

/** Earlier clients cannot tell who may call them. With those, a page of the school may have a room opened. */
async function whenMayCall(message: MessageEvent): Promise<boolean> {
  const { whenSenderMayCall } = conf.KCefClient;
  if (!whenSenderMayCall) return isSchoolAddress(message.origin);
  await whenSenderMayCall(message);
  return true;
}

export class WebPage {
  readonly isVisible = ref(true);
  readonly load = new FrameLoad(() => this.fail());
  /** What the frame shows. Without an address there is no frame. */
  readonly address = ref('');
  private frame: HTMLIFrameElement | null = null;
  /** The origin of a page that handles the back button itself. */
  private interceptor = '';

  constructor(
    private readonly loadUrl: string,
    private readonly owner: { afterLeave?: () => void; detach: () => void },
  ) {}

  start(): void {
    if (isWebAddress(this.loadUrl)) this.address.value = frameAddress(this.loadUrl);
    else if (this.loadUrl) return this.fail();
    addEventListener('message', this.hear);
    this.load.begin();
  }

  showIn(frame: HTMLIFrameElement | null): void {
    this.frame = frame;
  }

  loaded(): void {
    if (!this.isVisible.value) this.owner.detach();
    else if (this.frame) this.load.loaded(this.frame);
  }

  back(): void {
    const framed = this.frame?.contentWindow;
    if (this.interceptor && framed) framed.postMessage({ action: 'sendBack' }, this.interceptor);
    else this.close();
  }

  close(): void {
    if (!this.isVisible.value) return;
    eventBus.$emit('closeIframe');
    this.remove();
  }

  private readonly hear = (message: MessageEvent<Message | null>): void => {
    const { source, origin, data } = message;
    const isOfFrame = source !== null && source === this.frame?.contentWindow;
    if (!(isOfFrame || source === window) || !data) return;
    if (data.operate === 'back' || data.action === 'closePage') this.close();
    // A room can use the whole page API, so only a page that may use it too can have one opened.
    else if (data.action === 'openPlayback' && isOfFrame)
      void whenMayCall(message).then((mayCall) => mayCall && openPlayback(data));
    else if (data.action === 'intercept')
      this.interceptor = isOfFrame && isWebAddress(origin) ? origin : this.address.value;
  };

  private fail(): void {
    if (!this.isVisible.value) return;
    this.remove();
    $toast({ msg: '加载失败，请重试' });
  }

  /**
   * The frame first goes to a blank page, so that the old page can still save or send something as it closes. When the
   * blank page has loaded, the overlay is removed.
   */
  private remove(): void {
    this.isVisible.value = false;
    this.load.end();
    removeEventListener('message', this.hear);
    this.owner.afterLeave?.();
    void router.reopenTopRoute();
    if (this.frame) this.address.value = 'about:blank';
    else this.owner.detach();
  }
}
