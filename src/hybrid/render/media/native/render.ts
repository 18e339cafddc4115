/** A canvas, and the rectangle of the picture that it shows: x, y, width and height in pixels of the source. */
export interface CanvasCut {
  $canvas: HTMLCanvasElement | null;
  scissor?: readonly (string | number)[];
}

export interface PlayerRender {
  /** The picture that the video shows now. */
  draw(video: HTMLVideoElement): Promise<void>;
}

type Rectangle = [x: number, y: number, width: number, height: number];

/** What of the scissor lies in the picture; the whole picture when that is nothing. */
export function rectangleOf(scissor: CanvasCut['scissor'], width: number, height: number): Rectangle {
  const [x, y, across, down] = (scissor ?? []).map((item) => Math.round(Number(item)));
  const [left, top] = [Math.max(0, x), Math.max(0, y)];
  const [right, bottom] = [Math.min(width, x + across), Math.min(height, y + down)];
  return right > left && bottom > top ? [left, top, right - left, bottom - top] : [0, 0, width, height];
}

/**
 * The picture, if the processor has decoded it. Copying its pixels then costs a fifth of drawing it on a machine without
 * a graphics card. What such a card has decoded lies there already, and is best drawn.
 */
function frameInMemory(video: HTMLVideoElement): VideoFrame | undefined {
  let frame: VideoFrame;
  try {
    frame = new VideoFrame(video);
  } catch {
    // Pages without a secure origin get no frames, and none is to be had in the middle of a seek.
    return undefined;
  }
  const { x, y, width, height } = frame.visibleRect ?? {};
  const isAsShown = x === 0 && y === 0 && width === video.videoWidth && height === video.videoHeight;
  if (frame.format === 'I420' && isAsShown) return frame;
  frame.close();
  return undefined;
}

/** Fills canvases pixel for pixel: the page's style scales them, which costs the least. */
export function createPlayerRender(cuts: readonly CanvasCut[] = []): PlayerRender {
  const buffers = new Map<CanvasCut, ImageData>();

  async function fill(cut: CanvasCut, video: HTMLVideoElement, frame?: VideoFrame): Promise<void> {
    const context = cut.$canvas?.getContext('2d', { alpha: false });
    if (!context) return;
    const { canvas } = context;
    // The size of the pictures can change within a stream.
    const [x, y, width, height] = rectangleOf(cut.scissor, video.videoWidth, video.videoHeight);
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    // Four pixels of a frame share their colour, and cannot be copied apart.
    if (!frame || [x, y, width, height].some((edge) => edge % 2)) {
      context.imageSmoothingEnabled = false;
      return context.drawImage(video, x, y, width, height, 0, 0, width, height);
    }
    let pixels = buffers.get(cut);
    if (pixels?.width !== width || pixels.height !== height) buffers.set(cut, (pixels = new ImageData(width, height)));
    await frame.copyTo(pixels.data, { format: 'RGBA', rect: { x, y, width, height } });
    context.putImageData(pixels, 0, 0);
  }

  return {
    async draw(video) {
      const frame = frameInMemory(video);
      try {
        await Promise.all(cuts.map((cut) => fill(cut, video, frame)));
      } finally {
        frame?.close();
      }
    },
  };
}
