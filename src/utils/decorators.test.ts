import { afterEach, describe, expect, it, vi } from 'vitest';
import { afterExecute, beforeExecute, tryCatchDecorator } from './decorators';

const log = vi.spyOn(console, 'log').mockImplementation(() => {});
afterEach(() => log.mockClear());

it('calls before and after a method with its receiver and arguments', () => {
  class Counter {
    seen: string[] = [];
    @beforeExecute(function (this: Counter, by: number) {
      this.seen.push(`before ${by}`);
    })
    @afterExecute(function (this: Counter, by: number) {
      this.seen.push(`after ${by}`);
    })
    add(by: number, _note?: string): number {
      this.seen.push('add');
      return by + 1;
    }
  }
  const counter = new Counter();
  expect(counter.add(2)).toBe(3);
  expect(counter.seen).toEqual(['before 2', 'add', 'after 2']);
});

describe('tryCatchDecorator', () => {
  const fallback = {};
  class Flaky {
    attempts = 0;
    constructor(private readonly failures: number) {}

    private work(): object {
      if (++this.attempts <= this.failures) throw new Error(`fault ${this.attempts}`);
      return this;
    }
    @tryCatchDecorator()
    plain(): object | undefined {
      return this.work();
    }
    @tryCatchDecorator(0)
    zero(): object | number | undefined {
      return this.work();
    }
    @tryCatchDecorator(fallback)
    record(): object | undefined {
      return this.work();
    }
    @tryCatchDecorator(fallback)
    async later(): Promise<object> {
      return this.work();
    }
  }

  it.each(['plain', 'zero'] as const)('tries three times and returns nothing: %s', (method) => {
    const flaky = new Flaky(3);
    expect(flaky[method]()).toBeUndefined();
    expect(flaky.attempts).toBe(3);
    expect(log.mock.calls).toEqual([
      ...[1, 2, 3].map((attempt) => [
        'TryCatch',
        'ERROR',
        `An error occurred in method ${method}, error detail: {"name":"Error","message":"fault ${attempt}"}`,
      ]),
      ['TryCatch', 'ERROR', `method:${method} Exceeded maximum number of retries, giving up!!!`],
    ]);
  });

  it('gives the result of a later attempt', () => {
    const flaky = new Flaky(2);
    expect(flaky.plain()).toBe(flaky);
  });

  it('returns a default at once if it counts as true', () => {
    const flaky = new Flaky(1);
    expect(flaky.record()).toBe(fallback);
    expect(flaky.attempts).toBe(1);
    expect(log).not.toHaveBeenCalled();
  });

  it('leaves the failure of a promise to the caller', async () => {
    const flaky = new Flaky(1);
    await expect(flaky.later()).rejects.toThrow('fault 1');
    expect(flaky.attempts).toBe(1);
    expect(log).not.toHaveBeenCalled();
  });
});
