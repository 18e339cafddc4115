export type { MessageOptions } from './declare';
export { LCSManager, type OlderConnection } from './LCSManager';
export type { SocketConfig } from './roomParameters';
export { SocketManager, socketManager, socketManager as default } from './SocketManager';
