// Customer service and feedback. Feedback is only checked, not stored. Tests find it in the school's `requests`.
import { createHash } from 'node:crypto';
import type { Answer, SchoolRequest } from '../answers';
import { articleAddress } from './articles';
import { forPupil, given, refused } from './envelope';
import { formFields, formParts } from './form';
import type { Route } from './route';

function takePictures(request: SchoolRequest): Answer {
  // Ordinary fields of the form have no file name, so they drop out here and don't count towards
  // the limit of two.
  const files = formParts(request).filter(({ filename }) => filename);
  if (formFields(request).act !== 'feedback' || files.length < 1 || files.length > 2)
    return refused('请上传一到两张图片');
  // Each name is derived from the picture's bytes alone, so the same picture gets the same name
  // every time, and the names keep the order of the files.
  return given({ pictures: files.map(({ content }) => `krv_${createHash('md5').update(content).digest('hex')}`) });
}

function takeFeedback(request: SchoolRequest): Answer {
  const { type, content } = formFields(request);
  // Without a `content` field the length is undefined, and the comparison is false, so the form is
  // refused. A text of 400 characters passes, one of 401 does not.
  return ['0', '1', '2'].includes(type) && content?.length <= 400 ? given({}) : refused('请选择问题类别并填写描述');
}

export const support: readonly Route[] = [
  { method: 'GET', path: '/literacy/main/getpage', answer: () => given({ keFuUrl: articleAddress('help') }) },
  { method: 'POST', path: '/frontcourse/pc/student/uploadfeedback', answer: forPupil(takePictures) },
  { method: 'POST', path: '/frontcourse/pc/student/problemfeedback', answer: forPupil(takeFeedback) },
];
