import { APP_CORE_LIFE_CYCLE, hookEvents, type Hooks, type ILifeCycleEnum } from '@/interface/app/IApp';
import globalEventHub from '@/lifecycle/AppEvent';
import { print } from '@/utils/print';

type Hook = (context: unknown) => unknown;

/** The functions of each hook, in the order of their registration. */
export class LifecycleHook {
  private readonly hooks = new Map(APP_CORE_LIFE_CYCLE.map((name) => [name, [] as Hook[]]));

  constructor(config: Partial<Hooks> = {}) {
    for (const name of APP_CORE_LIFE_CYCLE) if (config[name]) this._registerHook(name, config[name]);
  }

  _registerHook<Name extends ILifeCycleEnum>(name: Name, fn: Hooks[Name]): void {
    const list = this.hooks.get(name);
    if (!list) throw new Error(`no hook "${name}"`);
    list.push(fn as Hook);
  }

  _triggerHook(name: ILifeCycleEnum, context?: unknown): void {
    print(`---------------------triggerHook = ${name} ---------------------`);
    for (const fn of this.hooks.get(name) ?? []) fn(context);
  }
}

/** Calls the hooks of each global event. */
export class StageManage {
  constructor(private hook: LifecycleHook) {}

  bindHookTrigger(hook: LifecycleHook): void {
    this.hook = hook;
  }

  start(): void {
    this.hook._triggerHook('setup', {});
    for (const name of APP_CORE_LIFE_CYCLE) {
      const event = hookEvents[name];
      if (event) globalEventHub.on(event, (...args: unknown[]) => this.hook._triggerHook(name, args[0]));
    }
  }
}
