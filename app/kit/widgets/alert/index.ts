import { define } from '../base/registry';
import AlertDialog from './AlertDialog.vue';

export const alertDialog = define('win-client-player:widget/common/alert/alert', () => AlertDialog);
