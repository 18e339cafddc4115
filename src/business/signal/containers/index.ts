export { AIContainerSignalManager } from './AIContainerSignalManager';
export { BaseContainerSignalManager } from './BaseContainerSignalManager';
export { ContainerSignalManager } from './ContainerSignalManager';
export * from './types';
