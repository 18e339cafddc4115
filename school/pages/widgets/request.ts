// The request function that the school's pages pass to their widgets. It works with callbacks and with promises.
import { getUrlParam } from '@kit/query';
import type { ServiceAnswer } from '@kit/widgets/base/api';
import type { CallbackRequest, HostApi, PromiseRequest } from '@kit/widgets/base/hostApi';

const paths: Record<string, string> = {
  addcollect: '/elearning/student/addcollect',
  examStatus: '/course/exam/status',
  getClassExamInfo: '/course/exam/paper',
  getClassExamInfoV2: '/course/exam/part',
  getClassExamResult: '/course/exam/result',
  submitTestPaper: '/course/exam/submit',
  syncClassExam: '/course/exam/keep',
  exerciseNoteAdd: '/course/exam/addnote',
  exerciseNoteDelete: '/course/exam/deletenotes',
  recommended: '/elearning/inclass/recommend',
};

const textOf = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value));

async function ask(url: string, fields: object, isPost: boolean): Promise<ServiceAnswer<never>> {
  const named = { lessonId: getUrlParam('lessonId'), ...fields };
  const form = new URLSearchParams(Object.entries(named).map(([name, value]) => [name, textOf(value)]));
  const response = await (isPost ? fetch(paths[url], { method: 'POST', body: form }) : fetch(`${paths[url]}?${form}`));
  if (!response.ok) throw new Error(`${url}: ${response.status}`);
  return (await response.json()) as ServiceAnswer<never>;
}

export const request = ((options: CallbackRequest | PromiseRequest) => {
  if ('method' in options) return ask(options.url, options.params, false).then((data) => ({ data }));
  ask(options.url, options.data, options.type === 'post').then(options.success, options.error);
}) as HostApi;
