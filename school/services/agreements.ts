// The legal pages that the about page shows.
import { hosts } from '../names';
import { articlePage } from './articles';
import type { Route } from './route';

/**
 * Each key becomes the end of an address, so renaming `userService` would move its page away from
 * `/agreements/userService`. The values are title and text.
 */
const pages = {
  userService: ['用户服务协议', '账号仅供学生本人使用。课程、课件和回放用于学习，请不要转发或录制。'],
  userPrivacy: ['用户隐私政策', '我们只收集上课所需的信息：手机号、学习记录，以及排查故障用的设备信息。'],
  childPrivacy: ['儿童用户隐私政策', '未满十四周岁的同学，请和爸爸妈妈一起阅读，并在他们同意后使用。'],
  qualification: ['资质证照公示', '学校的办学许可和老师的教师资格在这里公示。'],
};

export const agreements: readonly Route[] = Object.entries(pages).map(([name, [title, text]]) => ({
  host: hosts.static,
  method: 'GET',
  path: `/agreements/${name}`,
  // The page is built anew for each request, with the same closing paragraph under every text.
  answer: () => articlePage(title, [text, '柯瓦尼网校是一所演示用的学校，本页不是正式文本。']),
}));
