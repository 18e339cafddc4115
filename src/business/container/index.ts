export { Container, type StartOptions } from './Container';
export { ContainerManager, containerManager } from './ContainerManager';
export { ContainerMethod, containerMethod, type PeriodNotice } from './ContainerMethod';
export { bvLoader } from './loader';
export { handleRetryContainer } from './retry';
export {
  SignalContainerManager,
  signalContainerManager,
  signalContainerManager as default,
} from './SignalContainerManager';
export type { ContainerConfig, ContainerFailure, Params } from './types';
export { type CloseRequest, WindowContainerManager } from './WindowContainerManager';
