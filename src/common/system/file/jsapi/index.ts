// File operations for pages. Paths are taken as pages name them; trouble comes back in small records.
export { dir } from './dir';
export { exists } from './exists';
export { fileDelete } from './fileDelete';
export { fileReader } from './fileReader';
export { fileWriter } from './fileWriter';
export { listDir } from './listDir';
