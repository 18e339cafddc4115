// Kinds of course-ware resources. A resource's number decides where it is unpacked and what its failure means.

/** The type of a resource whose own type is missing or no number. */
export const UNKNOWN_SOURCE_TYPE = 0;

export const sourceTypeConfig = {
  0: 'UNKNOWN_TYPE',
  1: 'CODE',
  2: 'H5SOURCE',
  3: 'REPLAY',
  4: 'MEDIA',
  5: 'AI',
  9: 'UI_CONFIG',
  10: 'LBP_SIGNAL',
  11: 'THEME_ROOM',
  12: 'THEME_BEFORE',
  13: 'THUMBNAIL',
  80: 'RUNTIME',
  81: 'COCOS',
  85: 'COCOSAI',
  101: 'CONTAINER_H5',
  102: 'CONTAINER_COCOS_RUNTIME',
  103: 'CONTAINER_COCOS_WEBVIEW',
  104: 'CONTAINER_DRAWING_BOARD',
  105: 'CONTAINER_INTERACTIVE',
  106: 'CONTAINER_SHULT_GRID',
  107: 'CONTAINER_WALLPAPER',
  110: 'CONTAINER_VELK_PYTHON',
  111: 'CONTAINER_VELK_SCRATCH',
  112: 'CONTAINER_NOBOOK',
  113: 'CONTAINER_GGB',
  500: 'CONTAINER_COLLAGE',
} as const;

type SourceTypeNames = typeof sourceTypeConfig;
export type SourceTypeName = Exclude<SourceTypeNames[keyof SourceTypeNames], 'UNKNOWN_TYPE'>;

/** The same table from name to number. */
export const sourceNameNoMap = Object.fromEntries(
  Object.entries(sourceTypeConfig)
    .filter(([number]) => Number(number) !== UNKNOWN_SOURCE_TYPE)
    .map(([number, name]) => [name, Number(number)]),
) as Record<SourceTypeName, number>;

/** First and last number of each range. If a number in it has a name in `sourceTypeConfig`, that name counts. */
export const sourceTypeRangeMap = {
  HD: [20, 79],
  HD2: [152, 351],
  SP: [80, 90],
  CODE: [110, 129],
  SOURCE: [130, 150],
  VELK_CODE: [400, 419],
  VELK_SOURCE: [420, 439],
  COLLAGE_CODE: [500, 519],
  COLLAGE_SOURCE: [520, 539],
} as const;

/** Types whose failure is ignored: a lesson also works without themes and thumbnails. */
export const WhenErrorIgnoreSource: readonly number[] = [11, 12, 13];

/** Types whose containers stay for the whole lesson. */
export const permanentContainerSourceType: readonly number[] = [81, 85];

/** Types that the desktop client never downloads. */
export const PCIgnoreSourceType: readonly number[] = [80, 82, 83, 84, 86, 87, 101, 102, 103, 104, 105, 107];
