// The previews by file type. Each is loaded, with its library, when the first such file is opened.
import type { Component } from 'vue';
import { FileType } from '../records';

export interface PreviewData {
  url: string;
  name: string;
}

export interface PreviewProps {
  visible?: boolean;
  previewData: PreviewData;
}

export interface OpenPreview {
  fileType: number;
  previewData: PreviewData;
}

export const previews: Record<number, () => Promise<{ default: Component }>> = {
  [FileType.PDF]: () => import('./PreviewPdf.vue'),
  [FileType.AUDIO]: () => import('./PreviewAudio.vue'),
  [FileType.VIDEO]: () => import('./PreviewVideo.vue'),
};

export const hasPreview = (fileType: number): boolean => Object.hasOwn(previews, fileType);
