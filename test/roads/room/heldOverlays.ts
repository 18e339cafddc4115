// Overlays that stay until the test ends them. Normally they last for seconds, which is too short on a busy machine.
import type { Client } from '@test/support/client';
import { Person } from '@test/support/person';
import { patience } from './classes';

/** Timers of a second or more wait until the test calls `ring`. Animations run at once, up to `playUntilMs`. */
const heldClock = `if (!window.ring) {
  const [set, clear, frame, held] = [setTimeout, clearTimeout, requestAnimationFrame, new Map()];
  window.setTimeout = (run, ms) => {
    const id = set(ms >= 1000 ? () => {} : run, ms);
    if (ms >= 1000) held.set(id, { run, ms });
    return id;
  };
  window.clearTimeout = (id) => (held.delete(id), clear(id));
  window.ring = (ms) => [...held].filter(([id, timer]) => timer.ms === ms && held.delete(id)).map(([, { run }]) => run()).length;
  Object.assign(window, { playedMs: 0, playUntilMs: 0 });
  window.requestAnimationFrame = (run) => frame(() => run((playedMs = Math.min(playUntilMs, playedMs + 400))));
}`;

/** From now on, holds all overlays that this page opens. */
export const holdOverlays = (client: Client, opener: number): Promise<unknown> =>
  client.run(
    opener,
    `{
      const { bvManager } = ZI2Dodeve, { executeJavaScript } = bvManager;
      bvManager.executeJavaScript = (script) => executeJavaScript({ ...script, code: ${JSON.stringify(heldClock)} + script.code });
      null;
    }`,
  );

export class HeldOverlay extends Person {
  private constructor(
    private readonly held: Client,
    readonly pageId: number,
  ) {
    super(held, pageId, patience);
  }

  /** Waits until the overlay has got the request to show something. */
  static async at(client: Client, pageId: number): Promise<HeldOverlay> {
    await client.waitFor(() => client.run(pageId, 'Boolean(window.ring)'), patience);
    return new HeldOverlay(client, pageId);
  }

  inside = (code: string): Promise<unknown> => this.held.run(this.pageId, code);

  /** Waits until the overlay has a timer of this length, and lets that timer end. */
  ring = (ms: number): Promise<unknown> => this.held.waitFor(() => this.inside(`ring(${ms})`), patience);
}
