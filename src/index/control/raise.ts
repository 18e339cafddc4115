import type { PowerEvents } from '@/shell';
import { browserHost } from '@/shell/host';
import globalEventHub from '@/lifecycle/AppEvent';
import { eventHub } from '@/utils/events';

type Raise = (event: string, args: unknown[]) => void;

/** The driver must know the names and arguments, because no bus checks them. */
const on =
  (bus: { emit: (...args: never[]) => unknown }): Raise =>
  (event, args) =>
    void Reflect.apply(bus.emit, bus, [event, ...args]);

/** The places where a driver can raise events: those of the system, and the client's own buses. */
const places: Record<string, Raise> = {
  power: (event) => void browserHost.power.emit(event as keyof PowerEvents),
  /** "opens" or "refuses": whether the desktop pretends to open whatever the client asks for. */
  desktop: (event) => void (browserHost.system.pretendsToOpen = event === 'opens'),
  /** "online" or "offline": what the system tells about the network. */
  network: (event) => browserHost.network.pretend(event === 'online'),
  /** A plug-in that has crashed: the page's number, its own name and version. */
  plugin: (_crashed, [page, name, version]) =>
    void browserHost.remote.page(page as number).emit('plugin-crashed', name as string, version as string),
  app: on(browserHost.app),
  hub: on(globalEventHub),
  bus: on(eventHub),
};

export function raise(where: string, event: string, args: unknown[]): void {
  const place = places[where];
  if (!place) throw new Error(`no events of "${where}"`);
  place(event, args);
}
