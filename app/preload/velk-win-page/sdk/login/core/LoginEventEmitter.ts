import type { LoginEvents } from './types';

type Listener<Name extends keyof LoginEvents> = (...args: LoginEvents[Name]) => unknown;

export class LoginEventEmitter {
  readonly bindList: { [Name in keyof LoginEvents]?: Listener<Name>[] } = {};

  on<Name extends keyof LoginEvents>(name: Name, listener: Listener<Name>): this {
    const list: unknown = (this.bindList[name] ??= []);
    if (!Array.isArray(list)) console.warn(`evenName:${name} is unsupport`);
    else if (typeof listener === 'function') list.push(listener);
    return this;
  }

  /** Drops every listener of the name, the panel's own too. */
  off(name: keyof LoginEvents): this {
    this.bindList[name] = [];
    return this;
  }

  fire<Name extends keyof LoginEvents>(name: Name, ...args: LoginEvents[Name]): this {
    for (const listener of [...(this.bindList[name] ?? [])]) listener(...args);
    return this;
  }
}
