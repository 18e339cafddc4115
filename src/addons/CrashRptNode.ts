export { crashRptNode as default } from './natives';
