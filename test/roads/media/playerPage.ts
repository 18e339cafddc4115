// A room page with a media player, for roads that test the player.
import { scissorInfo } from '@school/recordings';
import type { Room } from '../room/openRoom';

/** Opens a hidden view that has not played anything yet, and returns the number of its page. */
export async function hiddenView(room: Room): Promise<number> {
  const view = await room.view({ name: 'hidden' });
  await room.run(`ZI2Dodeve.bvManager.setBrowserViewStatus({ name: 'hidden', status: 'hide' })`);
  await room.client.waitFor(() => room.client.run(view, 'document.hidden'));
  return view;
}

/** Forbids everything that comes from elsewhere, and does not name the client. */
export const policy = `default-src 'self' 'unsafe-inline' https://*.korvani.test`;

/**
 * `begin(address)` plays into two canvases. `heard` lists the events, and `hear(name)` waits for the next one with that
 * name. `elements` lists every video and audio element that has been played or loaded.
 */
export const playerPage = `
<canvas id="lecture_rect" style="position:fixed;left:0;top:0;width:400px;height:300px"></canvas>
<canvas id="teacher_rect" style="position:fixed;left:400px;top:0;width:400px;height:300px"></canvas>
<script>
  const elements = new Set();
  for (const name of ['play', 'load']) {
    const own = HTMLMediaElement.prototype[name];
    HTMLMediaElement.prototype[name] = function () {
      elements.add(this);
      return own.call(this);
    };
  }
  let player, id, heard;
  let rectangles = ${scissorInfo};
  const hear = (name) => new Promise((done) => player.on(name, (...args) => done(args)));
  const canvases = [...document.querySelectorAll('canvas')];
  const colours = () => canvases.map((canvas) => [...canvas.getContext('2d').getImageData(8, 8, 1, 1).data].slice(0, 3));

  async function make(kind, ...setup) {
    player?.cleanupPlayerSdk();
    elements.clear();
    for (const canvas of canvases) canvas.width = 20;
    const canvas = canvases.map(($canvas) => ({ $canvas, scissor: rectangles[$canvas.id].split(',') }));
    player = new ZI2Dodeve.KRVPLAYER[kind]({ canvas });
    await player.setupPlayerSdk('7103', '9', 'korvani', ...setup);
    id = player.distributePlayer();
    heard = [];
    for (const name of ['onPrepared', 'onFirstVideo', 'onSeekCompleted', 'onInterrupted', 'onCompleted', 'onError']) {
      player.on(name, () => heard.push(name));
    }
  }

  /** Returns the event with which the stream has begun or failed. */
  async function begin(address, kind = 'KrvMediaPlayerNew') {
    await make(kind);
    player.prepareAndPlay(id, address, true, { liveroomId: 1 });
    return Promise.race([hear('onFirstVideo'), hear('onError')]);
  }
</script>`;
