import * as apis from '@/apis';
import { mark, pointName } from '@/common/application/marks';
import { studentAppConfig } from '@/config/studentAppConfig';
import type { Hooks, ILifeCycleEnum } from '@/interface/app/IApp';
import { logger } from './facades';
import { LifecycleHook, StageManage } from './hooks';

export class AppBase {
  readonly config = studentAppConfig;
  readonly apis = apis;
  readonly logger = logger.MainLogger;

  get context(): Record<string, unknown> {
    return {};
  }
}

/** Lets a module take part in the application's life without knowing the global events. */
export class App extends AppBase {
  private readonly hook: LifecycleHook;
  private readonly stage: StageManage;

  constructor(config: Partial<Hooks> = {}) {
    super();
    mark(pointName.importEnd);
    this.hook = new LifecycleHook(config);
    this.stage = new StageManage(this.hook);
    mark(pointName.initHookAndStage);
  }

  start(): void {
    this.stage.start();
  }

  readonly setup = this.adding('setup');
  readonly appReady = this.adding('appReady');
  readonly indexLaunched = this.adding('indexLaunched');
  readonly loggedIn = this.adding('loggedIn');
  readonly beforeClassEnter = this.adding('beforeClassEnter');
  readonly classEntered = this.adding('classEntered');
  readonly beforeClassExit = this.adding('beforeClassExit');
  readonly classExited = this.adding('classExited');
  readonly beforeAppQuit = this.adding('beforeAppQuit');
  readonly appQuitted = this.adding('appQuitted');
  readonly crashCaptured = this.adding('crashCaptured');
  readonly errorCaptured = this.adding('errorCaptured');
  readonly updateTriggered = this.adding('updateTriggered');
  readonly locked = this.adding('locked');
  readonly unlocked = this.adding('unlocked');

  private adding<Name extends ILifeCycleEnum>(name: Name): (fn: Hooks[Name]) => void {
    return (fn) => this.hook._registerHook(name, fn);
  }
}
