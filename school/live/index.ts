export type { Fault } from './line';
export { liveAnswer, liveSockets } from './network';
export type { LiveRoom } from './room';
export { endpointAt, LiveService } from './service';
export { dataCentres, type Terms } from './tickets';
