export { coursewareFolders } from './courseware';
export { findFile } from './findFile';
export { HttpServer, LOOPBACK } from './httpServer';
export { customProtocol, serveCoursewarePages } from './protocol';
