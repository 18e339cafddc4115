import { join } from 'node:path';
import { APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';
import { TEMP_SUB_PATH_ENUM } from '@/enum/paths';
import { host } from '@/shell';

/** Where course-ware is unpacked: the packages of lectures, and what the markers in addresses stand for. */
const folders = [TEMP_SUB_PATH_ENUM.LECTURE, 'Courseware', 'Code', 'Cocos', 'Cocosfe'];

/** Lets views show course-ware from the disk. The rest of the temporary folder is no page's business. */
export function serveCoursewarePages(): void {
  for (const name of folders) host.session.serveFolder(join(APP_USER_LOCAL_TEMP_PATH, name));
}
