// The content of a feedback, and how it is sent.
import { isList, listOf } from '@/enum/answers';
import { $api, send } from '../../shell/api';
import { pageStorage } from '../../shell/storage';
import { homeAppStore } from '../../shell/store';

export interface PickedImage {
  file: File;
  /** The picture as a data address, once it has been read. */
  src?: string;
}

export interface Feedback {
  selectedProblemType: number;
  problemDescribtion: string;
  QQ: string;
  problemImages: PickedImage[];
}

export const NO_TYPE = -1;
export const minlimit = 20;
export const upperlimit = 400;

export const problemTypes = [
  { value: NO_TYPE, label: '请选择' },
  { value: 1, label: '产品建议' },
  { value: 2, label: '故障反馈' },
  { value: 0, label: '其他' },
];

const thanks = new Map<unknown, string>([
  ['winorvo', '感谢您对Korvani的支持～'],
  ['rovoduzuz', '感谢您对tamsel在线的支持～'],
]);

export const hintFor = (appId: unknown): string =>
  `请在此描述你遇到的问题，或对产品的建议。您的每一条留言我们都会认真查阅， ${thanks.get(appId) ?? '感谢您的支持～'}`;

export const isComplete = ({ selectedProblemType, problemDescribtion: { length } }: Feedback): boolean =>
  selectedProblemType !== NO_TYPE && length >= minlimit && length <= upperlimit;

/** Returns what the school calls the pictures, as JSON text. The upload has no common parameters. */
async function upload(images: PickedImage[]): Promise<string> {
  const form = new FormData();
  form.append('act', 'feedback');
  form.append('os', 'stuwin');
  images.forEach(({ file }, place) => form.append(String(place), file));
  const url = '/frontcourse/pc/student/uploadfeedback';
  const answer = (await send({ method: 'post', url, data: form }, {})) as { pictures?: unknown };
  // What is no list is returned to the school as it was sent.
  const pictures = isList(answer.pictures) ? listOf(answer.pictures) : answer.pictures;
  if (!pictures || [pictures].flat().length === 0) throw new Error('the upload was answered without pictures');
  return JSON.stringify(pictures);
}

export async function submitFeedback(feedback: Feedback): Promise<void> {
  const fields = {
    type: String(feedback.selectedProblemType),
    content: feedback.problemDescribtion.replaceAll('\n', ''),
    qq: feedback.QQ,
    os: homeAppStore.getters.osType,
    vc: homeAppStore.getters.versionCode ?? '',
    vcname: pageStorage.get('versionName') ?? '',
  };
  const pictures = feedback.problemImages.length > 0 ? await upload(feedback.problemImages) : undefined;
  await $api.feedback({ ...fields, pictures });
}
