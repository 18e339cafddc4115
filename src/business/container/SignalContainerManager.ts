import {
  type AIAction,
  AIContainerSignalManager,
  type BaseContainerSignalManager,
  type CloseSignalInfo,
  type ContainerDescription,
  ContainerSignalManager,
  type ResolvedAction,
  type SignalHook,
} from '@/business/signal/containers';
import type { SignalRecord } from '@/business/signal/types';
import { type SOCKET_CHANNEL, SP_EVENT } from '@/config/businessConfig';
import { eventHub } from '@/utils/events';
import type { Container } from './Container';
import { type ContainerManager, containerManager } from './ContainerManager';
import type { ContainerConfig, Params } from './types';
import { type ClosingWindow, WindowContainerManager } from './WindowContainerManager';

/** Sets up the containers of a room and passes signals to them. */
export class SignalContainerManager {
  /** Undefined between two rooms. */
  private signalManager: BaseContainerSignalManager | undefined;
  /** The last room window in which a class had containers. */
  private window: ClosingWindow | undefined;
  private stopCloseRequests: (() => void) | undefined;
  private stopSignals: (() => void) | undefined;

  constructor(private readonly containers: ContainerManager = containerManager) {}

  /** `makeContainerArgs` returns what a container learns about the class when a signal starts it. */
  _bootstrap({ isAI }: { isAI?: boolean }, mainWindow: ClosingWindow, makeContainerArgs: () => Params): void {
    this.window = mainWindow;
    this.stopCloseRequests?.();
    this.stopCloseRequests = new WindowContainerManager(mainWindow, this.containers).listen();
    const Manager = isAI ? AIContainerSignalManager : ContainerSignalManager;
    this.signalManager ??= new Manager(makeContainerArgs, this.containers);
    this.stopSignals?.();
    if (isAI) return;
    this.stopSignals = eventHub.on(SP_EVENT.SP_ON_MESSAGE, (signals: SignalRecord[], channel?: SOCKET_CHANNEL) =>
      this.signalManager?.handleSignalsWithFilter(signals, channel),
    );
  }

  /** Stops passing signals on. Close requests of pages are still answered until the window closes. */
  _stop(): void {
    this.stopSignals?.();
    this.signalManager?.unregisterContainers();
    this.signalManager = this.stopSignals = undefined;
  }

  /** Returns whether close requests from this room window are answered. */
  isIn = (mainWindow: ClosingWindow): boolean => this.window === mainWindow;

  _addContainer(config: ContainerConfig): Container | undefined {
    return this.containers.addContainer(config);
  }

  _containerManageStop(): Promise<void> {
    return this.containers.reset();
  }

  _containerSignalManageInject(hook: SignalHook): void {
    this.signalManager?.addHooks(hook);
  }

  _containerSignalManageAddContainer(descriptions: readonly ContainerDescription[]): void {
    this.signalManager?.registerContainer(descriptions);
  }

  /** The permanent containers must be set up before this is called. The AI signal player waits for them. */
  _handleAIAction(actionData: AIAction, data: ResolvedAction): void {
    if (this.signalManager instanceof AIContainerSignalManager) this.signalManager.handleAIAction(actionData, data);
  }

  /** Repeats a signal whose package has come too late, unless its container has turned to another page since. */
  _repeatTurn(signal: SignalRecord): void {
    this.signalManager?.repeatTurn(signal);
  }

  /** Returns nothing if no container takes the signal. */
  _queryContainerInfo(signal: SignalRecord): CloseSignalInfo | undefined {
    return this.signalManager?.queryContainerCloseSignal(signal.sig_no);
  }
}

export const signalContainerManager = new SignalContainerManager();
