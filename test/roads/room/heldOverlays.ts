// Overlays that wait for the test. On their own clock they take seconds, and on a busy machine are gone before it looks.
import type { Client } from '@test/support/client';
import { Person } from '@test/support/person';
import { patience } from './classes';

/** Waits of a second or more end when the test rings them, and animations hurry as far as `playUntilMs` lets them. */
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

/** From now on, all that this page opens. */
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

  /** Once its page has its request. */
  static async at(client: Client, pageId: number): Promise<HeldOverlay> {
    await client.waitFor(() => client.run(pageId, 'Boolean(window.ring)'), patience);
    return new HeldOverlay(client, pageId);
  }

  inside = (code: string): Promise<unknown> => this.held.run(this.pageId, code);

  /** Ends its wait of this length, as soon as there is one. */
  ring = (ms: number): Promise<unknown> => this.held.waitFor(() => this.inside(`ring(${ms})`), patience);
}
