export { coursewareFolders } from './courseware';
export { findFile, type FoundFile } from './findFile';
export { HttpServer, LOOPBACK } from './httpServer';
export { customProtocol, serveCoursewarePages } from './protocol';
