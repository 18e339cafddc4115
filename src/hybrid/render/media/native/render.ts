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

/** Returns the part of the scissor that lies in the picture, or the whole picture if there is none. */
export function rectangleOf(scissor: CanvasCut['scissor'], width: number, height: number): Rectangle {
  const [x, y, across, down] = (scissor ?? []).map((item) => Math.round(Number(item)));
  const [left, top] = [Math.max(0, x), Math.max(0, y)];
  const [right, bottom] = [Math.min(width, x + across), Math.min(height, y + down)];
  return right > left && bottom > top ? [left, top, right - left, bottom - top] : [0, 0, width, height];
}

/**
 * Returns the picture if the processor has decoded it. Without a graphics card, copying its pixels costs a fifth of
 * drawing it. A picture that a graphics card has decoded is already there, so drawing is faster.
 */
function frameInMemory(video: HTMLVideoElement): VideoFrame | undefined {
  let frame: VideoFrame;
  try {
    frame = new VideoFrame(video);
  } catch {
    // There are no frames during a seek, nor on pages without a secure origin.
    return undefined;
  }
  const { x, y, width, height } = frame.visibleRect ?? {};
  const { rotation, flip } = frame as VideoFrame & { rotation: number; flip: boolean };
  const isWhole = x === 0 && y === 0 && width === video.videoWidth && height === video.videoHeight;
  const isAsShown = isWhole && rotation === 0 && !flip;
  if (frame.format === 'I420' && isAsShown) return frame;
  frame.close();
  return undefined;
}

/** Draws pictures in their own size. The page's style scales the canvases, which is the cheapest way. */
export function createPlayerRender(cuts: readonly CanvasCut[] = []): PlayerRender {
  const buffers = new Map<CanvasCut, ImageData>();

  async function fill(cut: CanvasCut, video: HTMLVideoElement, frame?: VideoFrame): Promise<void> {
    const context = cut.$canvas?.getContext('2d', { alpha: false });
    if (!context) return;
    const { canvas } = context;
    // The size of the pictures can change during a stream.
    const [x, y, width, height] = rectangleOf(cut.scissor, video.videoWidth, video.videoHeight);
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    // Four pixels of a frame share their colour, so they can only be copied together.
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
