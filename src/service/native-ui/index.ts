export { modal } from './modal';
export { toast } from './toast';
