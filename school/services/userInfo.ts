// The record of the pupil who is signed in.
import { type pupil, pupilWith } from '../world';
import { forPupil, given } from './envelope';
import { pupilOf } from './passport';
import { picture } from './pictures';
import type { Route } from './route';

/**
 * Picks the fields one by one, so that the password and the ID card's digits stay out of the
 * answer. The phone number is masked in the middle: 13800001234 becomes 138****1234.
 */
const known = ({ nickname, name, phone, school, sex, birthday, province, city, grade }: typeof pupil) => ({
  ...{ uname: nickname, studentName: name, schoolName: school, sex, birthday, province, city, grade },
  avatar: picture('portraits', sex === 1 ? 'boy' : 'pupil'),
  qq: '',
  pphone: `${phone.slice(0, 3)}****${phone.slice(-4)}`,
});

/**
 * A uid that the school doesn't know still gets a record, with a name made from its last four
 * digits: 987654 becomes 同学7654.
 */
const recordOf = (uid: number) => {
  const found = pupilWith(uid);
  return {
    uid,
    // The offline page needs this to recognise the pupil.
    isLogin: true,
    ...(found ? known(found) : { uname: `同学${String(uid).slice(-4)}`, avatar: '' }),
  };
};

export const userInfo: readonly Route[] = [
  {
    method: 'GET',
    path: '/frontcourse/pc/student/userinfodetail',
    answer: forPupil((request) => given(recordOf(pupilOf(request)))),
  },
];
