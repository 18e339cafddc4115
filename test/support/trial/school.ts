// Most roads test the client, not its home page. For them, the school has a plain home page, which loads at once, makes
// few requests, and has buttons to try out the client.
import { type School, type SchoolOptions, startSchool } from '@school/server';
import { hosts } from '@school/names';
import { trialLogin } from './login';
import { homePage } from './page';

export async function startTrialSchool(options?: SchoolOptions): Promise<School> {
  const school = await startSchool(options);
  school.answer({ host: hosts.www, method: 'GET', path: /^\/(home)?$/ }, { body: homePage });
  for (const [path, answer] of Object.entries(trialLogin)) school.answer(path, answer);
  // The client also gets no home application to keep on disk.
  school.answer('/talvik/modules', { body: { errNo: 0, data: { modules: [] } } });
  return school;
}
