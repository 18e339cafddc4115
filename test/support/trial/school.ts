// Most roads are about the client, not about its home page: for them the school shows a plain one, which loads at once,
// asks for next to nothing and has a button for whatever can be tried.
import { type School, type SchoolOptions, startSchool } from '@school/server';
import { hosts } from '@school/names';
import { trialLogin } from './login';
import { homePage } from './page';

export async function startTrialSchool(options?: SchoolOptions): Promise<School> {
  const school = await startSchool(options);
  school.answer({ host: hosts.www, method: 'GET', path: /^\/(home)?$/ }, { body: homePage });
  for (const [path, answer] of Object.entries(trialLogin)) school.answer(path, answer);
  // Nor is there a home application to keep on disk.
  school.answer('/talvik/modules', { body: { errNo: 0, data: { modules: [] } } });
  return school;
}
