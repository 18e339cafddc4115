/*
 * Gives the progress code one shared logger, tagged "[CourseProgress]".
 */
import { taggedLog } from '@kit/classroom/log';

export const log = taggedLog('[CourseProgress]');
