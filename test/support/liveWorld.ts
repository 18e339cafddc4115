// Connects the demo school's live service to a client by timers instead of sockets, for tests with a fake clock.
import { Transport, type TransportListeners } from '@/business/long-socket/base-connnect/transport';
import { ConnectStatus, type WSProtocol } from '@/business/long-socket/declare';
import type { Post, Surroundings } from '@/business/long-socket/surroundings';
import { systemClock } from '@/business/long-socket/timers';
import { category } from '@/logger';
import { endpointAt, LiveService } from '@school/live';

class TimedTransport extends Transport {
  readyState: ConnectStatus = ConnectStatus.CONNECTING;
  private peer?: { receive(text: string): void; closed(): void };
  private readonly underWay = new Set<NodeJS.Timeout>();

  constructor(
    private readonly world: LiveWorld,
    private readonly urls: { wsUrl: string; wssUrl: string },
    private readonly listeners: TransportListeners,
  ) {
    super('timed', category('test'));
  }

  connect(protocol: WSProtocol): void {
    if (this.world.swallows) return;
    this.travel(() => {
      const join = this.world.live.admit(new URL(this.urls[`${protocol}Url`]));
      if (!join) {
        this.readyState = ConnectStatus.CLOSED;
        return this.listeners.onScsError('refused');
      }
      this.travel(() => {
        this.readyState = ConnectStatus.OPEN;
        this.listeners.onConnected();
      });
      this.peer = join({ send: (text) => this.travel(() => this.listeners.onScsData(text)), cut: () => this.cut() });
    });
  }

  close(): void {
    this.readyState = ConnectStatus.CLOSED;
    for (const timer of this.underWay) clearTimeout(timer);
    this.peer?.closed();
  }

  protected write(text: string): void {
    this.travel(() => this.peer?.receive(text));
  }

  private cut(): void {
    this.peer?.closed();
    this.peer = undefined;
    this.travel(() => {
      this.close();
      this.listeners.onDisConnected(1006);
    });
  }

  private travel(arrive: () => void): void {
    if (this.readyState === ConnectStatus.CLOSED) return;
    const timer = setTimeout(() => {
      this.underWay.delete(timer);
      arrive();
    }, this.world.latency);
    this.underWay.add(timer);
  }
}

export class LiveWorld implements Surroundings {
  readonly live = new LiveService();
  /** Milliseconds for which the machine has slept. Timers do not count them. */
  slept = 0;
  readonly clock = { ...systemClock, uptime: () => performance.now() + this.slept };
  /** Milliseconds that a message takes on a socket. */
  latency = 1;
  /** Milliseconds that a request takes to the service, and its answer back. */
  requestLatency = (_path: string): number => 1;
  /** Whether new sockets neither open nor fail, as behind some firewalls. */
  swallows = false;
  readonly posts: { url: string; body: string }[] = [];
  readonly stored = new Map<string, unknown>();
  storeWrites = 0;
  readonly registered: Record<string, unknown> = {};

  readonly store: Surroundings['store'] = {
    set: (key, value) => Boolean(this.stored.set(String(key), value)),
    soon: (work) => {
      work();
      this.storeWrites++;
    },
  };

  readonly registry: Surroundings['registry'] = {
    getRegeditValue: async () => '',
    setRegeditValue: async (_key, values) => void Object.assign(this.registered, values),
  };

  transport: Surroundings['transport'] = (_type, { urls }, listeners) => new TimedTransport(this, urls, listeners);

  post = async (address: string, { body, signal }: Post): Promise<unknown> => {
    this.posts.push({ url: address, body });
    const url = new URL(address);
    const travel = () =>
      new Promise<void>((arrive, fail) => {
        const abort = () => {
          clearTimeout(timer);
          fail(new Error('aborted'));
        };
        const timer = setTimeout(() => {
          signal.removeEventListener('abort', abort);
          arrive();
        }, this.requestLatency(url.pathname));
        signal.addEventListener('abort', abort);
      });
    await travel();
    const endpoint = endpointAt(url.pathname);
    const answer = endpoint && this.live.answer(endpoint, url, body);
    await travel();
    if (!answer) throw new Error('socket hang up');
    return answer;
  };
}
