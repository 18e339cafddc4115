import { write } from '../../render/pageConsole';

/** Adds `__regon` and `__regon2`, which listen and answer, and `__tr1` to `__tr5`, which emit, to the page. */
export default function testEmitOn(): void {
  const bus = window.ZI2Dodeve!.invokeEmitOn!;
  const listen = (name: string) => (): void =>
    bus.on(name, (data) => {
      write(name, data);
      (data as { __callback__?: (reply: unknown) => void }).__callback__?.({ name: 'return data' });
    });
  const data = { name: 'trigger event ta' };
  const hear = (reply: unknown): void => write('get callback data', reply);
  Object.assign(window, {
    __regon: listen('ta'),
    __regon2: listen('ta2'),
    __tr1: () => bus.emit('ta', data),
    __tr2: () => bus.emit('ta', data, hear),
    __tr3: () => bus.emit('ta', data, hear, { targetId: 3 }),
    __tr4: () => bus.emit('ta', data, hear, 'ROOM'),
    __tr5: () => bus.emit('ta', data, hear, { targetType: 'browserWindow' }),
  });
}
