// The materials as the services send them, and the rows that the pages show.
import { listOf } from '@/enum/answers';

export const FileType = { PDF: 1, PICTURE: 2, AUDIO: 3, VIDEO: 4 } as const;
const LessonType = { REGULAR: 1, GIFT: 2 } as const;

export interface Material {
  pid?: number | string;
  title?: string;
  fileType?: number;
  /** 1 for a folder. */
  folderType?: number;
  lessonType?: number;
  lessonIdx?: number;
  lessonId?: number | string;
  fileSize?: string;
  fileUrl?: string;
}

export type MaterialsAnswer = Partial<Record<keyof typeof groups, Material[]>> & { courseStatus?: number };

export interface Row {
  item: Material;
  name: string;
  isLesson: boolean;
  isFolder: boolean;
  isGift: boolean;
  canDownload: boolean;
}

const anyFile = (fileType: number): boolean => fileType > 0;
const onlyPdf = (fileType: number): boolean => fileType === FileType.PDF;

/** The lists in the answers. Each has a function that tells which types of its files may be downloaded. */
const groups = { beforeLesson: anyFile, lesson: anyFile, afterLesson: onlyPdf, materialList: onlyPdf };

const getLessonTitle = ({ lessonType, lessonIdx, title }: Material): string =>
  (lessonType === LessonType.REGULAR ? `第${lessonIdx ?? ''}节 ` : '【赠】') + (title ?? '');

export const rowsOf = (answer: MaterialsAnswer, ...names: (keyof typeof groups)[]): Row[] =>
  names.flatMap((group) =>
    listOf(answer[group]).map((item) => ({
      item,
      name: group === 'lesson' ? getLessonTitle(item) : String(item.title ?? ''),
      isLesson: group === 'lesson',
      isFolder: item.folderType === 1,
      isGift: item.lessonType === LessonType.GIFT && group !== 'materialList',
      canDownload: groups[group](item.fileType ?? 0),
    })),
  );

export const fileNameOf = ({ title, fileUrl }: Material): string =>
  `${title ?? ''}.${(fileUrl ?? '').split('?')[0].split('.').at(-1)}`;
