/*
 * Registers the `EyeProtect` component by module name and exports its getter.
 */
import { define } from '../base/registry';
import EyeProtect from './EyeProtect.vue';

export const eyeProtect = define('win-common:widget/components/eye-protect/eye-protect', () => EyeProtect);
