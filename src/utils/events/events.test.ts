import { describe, expect, it, vi } from 'vitest';
import { Emitter } from './emitter';
import { EventHub } from './eventHub';
import { EventName, EventRegister } from './eventRegister';

describe('EventHub', () => {
  it('delivers in order, with all arguments, and says whether anybody listened', () => {
    const hub = new EventHub();
    const seen: unknown[] = [];
    hub.on('a', (...args) => seen.push(['first', ...args]));
    hub.on('a', (...args) => seen.push(['second', ...args]));
    expect(hub.emit('a', 1, 'x')).toBe(true);
    expect(seen).toEqual([
      ['first', 1, 'x'],
      ['second', 1, 'x'],
    ]);
    hub.removeAllListeners('a');
    expect(hub.emit('a')).toBe(false);
  });

  it('gives no name a special meaning, because pages may send any', () => {
    const hub = new EventHub();
    for (const name of ['error', 'newListener', 'constructor', '__proto__']) expect(hub.emit(name, 1)).toBe(false);
  });

  it('calls a one-time listener only once, even if an emission lies within another', () => {
    const hub = new EventHub();
    const once = vi.fn();
    let isNested = false;
    hub.on('a', () => {
      if (isNested) return;
      isNested = true;
      hub.emit('a');
    });
    hub.once('a', once);
    hub.emit('a');
    hub.emit('a');
    expect(once).toHaveBeenCalledTimes(1);
  });

  it('calls exactly the listeners that were there when an emission began', () => {
    const hub = new EventHub();
    const late = vi.fn();
    const off = hub.on('a', () => {
      off();
      hub.on('a', late);
    });
    const other = vi.fn();
    hub.on('a', other);
    hub.emit('a');
    expect([late.mock.calls.length, other.mock.calls.length]).toEqual([0, 1]);
    hub.emit('a');
    expect([late.mock.calls.length, other.mock.calls.length]).toEqual([1, 2]);
  });

  it('stops at a listener that throws', () => {
    const hub = new EventHub();
    const after = vi.fn();
    hub.on('a', () => {
      throw new Error('listener');
    });
    hub.on('a', after);
    expect(() => hub.emit('a')).toThrow('listener');
    expect(after).not.toHaveBeenCalled();
  });
});

it('takes away all registrations of a callback', () => {
  const callback = vi.fn();
  const off = EventRegister.RegistEvent(EventName.MainWindowReady, callback);
  EventRegister.RegistEvent(EventName.MainWindowReady, callback);
  EventRegister.EmitEvent(EventName.MainWindowReady);
  expect(callback).toHaveBeenCalledTimes(2);
  off();
  EventRegister.EmitEvent(EventName.MainWindowReady);
  expect(callback).toHaveBeenCalledTimes(2);
});

it('holds a listener of the small emitter once, at its latest place', () => {
  const emitter = new Emitter();
  const seen: string[] = [];
  const first = (text: string) => seen.push(`first ${text}`);
  emitter.on('a', first);
  emitter.on('a', (text: string) => seen.push(`second ${text}`));
  emitter.on('a', first);
  emitter.emit('a', ['x']);
  expect(seen).toEqual(['second x', 'first x']);
});
