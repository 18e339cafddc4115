/*
 * Registers the course slider under its module name and exports it for imports.
 */
import { define } from '../base/registry';
import SlideSubject from './SlideSubject.vue';

define('win-common:widget/components/slide-subject/slide-subject', () => SlideSubject);

export { SlideSubject };
export type { RecommendedCourse } from './SlideSubject.vue';
