// The size of course-ware that is held at 16:9, in whole pixels.
export interface Size {
  width: number;
  height: number;
}

/** The size in the scale box. `areaWidth` is the width of the area on the screen. */
export function sizeInRoom(areaWidth: number, scale: number): Size {
  const width = Math.trunc(Math.trunc(areaWidth / scale) - 16 * scale);
  return { width, height: Math.trunc((width * 9) / 16) };
}

export function sizeInFullScreen(windowHeight: number, headerHeight: number): Size {
  const height = windowHeight - Math.ceil(headerHeight);
  return { width: Math.trunc((height * 16) / 9), height };
}
