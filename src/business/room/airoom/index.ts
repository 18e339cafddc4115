export { AIRoomLecture } from './AIRoomLecture';
export { AISignalPlayer } from './AISignalPlayer';
