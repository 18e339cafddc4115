import { hosts } from '@school/names';
import type { School } from '@school/server';
import { loginHeader, loginOf, newLogin } from '@school/services/passport';
import { pupil } from '@school/world';

/**
 * The next client finds the pupil signed in, as if since an earlier day: the first home page that it loads does that.
 */
export function signInAtStart(school: School, uid = pupil.uid): void {
  const login = newLogin(uid);
  const end = school.answer({ host: hosts.www, path: '/home' }, (request) => {
    // Before the home page, the offline page may ask whether the school answers, and so may a client that has just ended.
    if (loginOf(request) === login) return void end();
    return {
      headers: { ...loginHeader(request, login), 'cache-control': 'no-store' },
      body: `<script>localStorage.is_login = 'true'; location.reload();</script>`,
    };
  });
}
