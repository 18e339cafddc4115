// @offered: the client itself calls the files beside this one.
export { SystemInfo, systemInfo } from '../offered/systemInfo';
