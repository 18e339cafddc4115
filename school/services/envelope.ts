// How the services of the home application wrap their answers.
import type { Answer, SchoolRequest } from '../answers';
import { pupilOf } from './passport';

export const given = (data: object): Answer => ({ body: { errNo: 0, errstr: 'success', data } });

export const refused = (errstr: string, errNo = 1): Answer => ({ body: { errNo, errstr, data: null } });

/** A service that only answers a pupil who is signed in. */
export const forPupil =
  (answer: (request: SchoolRequest) => Answer) =>
  (request: SchoolRequest): Answer =>
    pupilOf(request) ? answer(request) : refused('未登录', 3);
