// The record of the pupil who is signed in.
import { pupil } from '../world';
import { forPupil, given } from './envelope';
import { pupilOf } from './passport';
import { pupilAvatar } from './pictures';
import type { Route } from './route';

const known = {
  uname: pupil.nickname,
  studentName: pupil.name,
  avatar: pupilAvatar,
  sex: pupil.sex,
  birthday: pupil.birthday,
  province: pupil.province,
  city: pupil.city,
  grade: pupil.grade,
  schoolName: pupil.school,
  qq: '',
  pphone: `${pupil.phone.slice(0, 3)}****${pupil.phone.slice(-4)}`,
};

/** The school knows nothing about other pupils. */
const recordOf = (uid: number) => ({
  uid,
  // The offline page needs this to recognise the pupil.
  isLogin: true,
  ...(uid === pupil.uid ? known : { uname: `同学${String(uid).slice(-4)}`, avatar: '' }),
});

export const userInfo: readonly Route[] = [
  {
    method: 'GET',
    path: '/frontcourse/pc/student/userinfodetail',
    answer: forPupil((request) => given(recordOf(pupilOf(request)))),
  },
];
