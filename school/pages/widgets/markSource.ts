// Plays a recorded lesson in the client's player, so that the pupil can mark places in it.
import { createNaClModule, readAnswer } from '@kit/widgets/base/embeds';
import type { CaptureSource } from '@kit/widgets/marks/capture';

type Answer = Record<string, unknown>;

/** Plays the stream in the element. Marks are possible as soon as its picture is shown. */
export function playIn(el: Element, url: string): CaptureSource & { seek(pos: number): void } {
  const waiting = new Map<string, (answer: Answer) => void>();
  const player = createNaClModule({
    ...{ type: 'player', el, width: '100%', height: '100%' },
    handler({ data }) {
      const { callback = '', parameters } = readAnswer(data) ?? { parameters: {} };
      waiting.get(callback)?.(parameters);
    },
  });

  function ask(module: string, method: string, parameters: object, callback = method): Promise<Answer> {
    player.postMessage?.({ module, method, parameters, callback });
    return new Promise((done) => waiting.set(callback, done));
  }

  const start = { url, urlList: [], pos: 0, time_callback_spacing: 1000, is_encode: false };
  void ask('module_player', 'start_player', start);

  return {
    seek: (pos) => void ask('module_player', 'seek', { pos }),
    async getUtcTime() {
      const { nUtcTime } = await ask('module_live', 'get_player_utcTime', {});
      localStorage.setItem('signTime', String(nUtcTime));
    },
    async snipping(path) {
      const { code } = await ask('module_live', 'snipping', { img_path: path });
      if (code !== 0) throw new Error(`The picture is not written: ${String(code)}`);
    },
  };
}

/** Asks the client where pictures are saved, and stores the folder for the page's widgets. */
export function findPictureFolder(): void {
  const files = createNaClModule({
    type: 'download',
    handler({ data }) {
      const folder = readAnswer(data)?.parameters.getImgDir;
      if (typeof folder === 'string') localStorage.setItem('cachePath', folder);
    },
  });
  files.postMessage?.(JSON.stringify({ method: 'getImgDir', parameters: { type: 'init' }, callback: 'getImgDir' }));
}
