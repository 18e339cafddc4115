export { coursewareFolders } from './courseware';
export { serveCoursewarePages } from './coursewarePages';
export { findFile, type FoundFile } from './findFile';
export { HttpServer, LOOPBACK } from './httpServer';
export { customProtocol } from './protocol';
