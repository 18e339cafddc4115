// The plug-ins that live in the page itself. All others live in the main process.
import type { PageMessenger } from '../../sharedIPC/messenger';
import { cover, whenRemoved } from './embed';
import type { Message } from './messages';
import { RecordPlayer } from './RecordPlayer';

const RECORD_PLAYER = 'application/x-ppapi-krecordplayer';

declare global {
  interface HTMLEmbedElement {
    /** Exists in pages that may speak to the client. */
    postMessage: (this: HTMLEmbedElement, message: unknown) => void;
  }
}

/**
 * Gives the page's embeds their record player. An embed in the mode "head" shows a part of what another embed plays.
 */
export function addRecordPlayer(client: PageMessenger): void {
  const players = new WeakMap<HTMLEmbedElement, RecordPlayer>();
  let head: HTMLCanvasElement | undefined;

  const showHead = (embed: HTMLEmbedElement): void => {
    const canvas = (head = document.createElement('canvas'));
    cover(embed, canvas);
    whenRemoved(embed, () => canvas.remove());
  };

  const { postMessage: toClient } = HTMLEmbedElement.prototype;
  HTMLEmbedElement.prototype.postMessage = function (message) {
    if (this.type !== RECORD_PLAYER) return toClient.call(this, message);
    // The client sends texts to all plug-ins of a page. They are not for this one.
    if (typeof message !== 'object' || message === null) return;
    const { method, parameters } = message as Message;
    if (method === 'set_mode' && parameters?.mode === 'head') return showHead(this);
    let player = players.get(this);
    if (!player) players.set(this, (player = new RecordPlayer(this, client, () => head)));
    player.hear(message as Message);
  };
}
