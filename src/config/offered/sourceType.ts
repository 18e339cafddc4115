// @offered: this file.

/** Ranges that name folders and labels. */
export const sourceTypeRangeName = {
  HD: 'HD',
  CODE: 'CODE',
  SOURCE: 'SOURCE',
  VELK_CODE: 'VELK_CODE',
  VELK_SOURCE: 'VELK_SOURCE',
} as const;

/** Types that are downloaded first, in this order. */
export const prioritySourceType: readonly number[] = [11, 12, 9, 81, 85];
