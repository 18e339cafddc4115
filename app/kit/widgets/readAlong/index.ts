import { define } from '../base/registry';
import NewSubDialog from './NewSubDialog.vue';

define('win-common:widget/components/newSub-dialog/newSub-dialog', () => NewSubDialog);

export { NewSubDialog };
