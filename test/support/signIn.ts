import { hosts } from '@school/names';
import type { School } from '@school/server';
import { loginHeader, newLogin } from '@school/services/passport';
import { pupil } from '@school/world';

/**
 * The next client finds the pupil signed in, as if since an earlier day: the first home page that it loads does that.
 */
export function signInAtStart(school: School, uid = pupil.uid): void {
  const once = school.answer({ host: hosts.www, path: '/home' }, (request) => {
    once();
    return {
      headers: { ...loginHeader(request, newLogin(uid)), 'cache-control': 'no-store' },
      body: `<script>localStorage.is_login = 'true'; location.reload();</script>`,
    };
  });
}
