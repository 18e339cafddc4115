/*
 * Shows that an unfilled port makes both `checkPorts` and `get` throw, and that the message leaves
 * out ports already filled, here clock.
 */
import { expect, it } from 'vitest';
import { checkPorts, Port } from './port';

it('a port that nobody has filled stops the start, and is named', () => {
  const [clock, bell] = [new Port<{ now(): number }>('clock'), new Port<object>('bell')];
  clock.fill({ now: () => 7 });
  expect(clock.get().now()).toBe(7);
  expect(checkPorts).toThrow(/of: bell$/);
  expect(() => bell.get()).toThrow(/of: bell$/);
  bell.fill({});
  expect(checkPorts).not.toThrow();
});
