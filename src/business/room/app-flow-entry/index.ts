export { ExitRoomEntry, tellHomeOfExit } from './exitRoomEntry';
export { GoClassRoomEntry } from './goClassRoomEntry';
export { BaseWindowEntry, StartClassEntry } from './plainEntries';
export * from './types';
