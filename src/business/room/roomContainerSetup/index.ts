export { addressOf } from './containerArgs';
export { type ReadyStatus, roomContainerManager, RoomContainerSetup } from './RoomContainerSetup';
