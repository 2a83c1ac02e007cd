/** Rectangles on an output, and how large outputs, windows and pictures are. */

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Box extends Size {
  readonly x: number;
  readonly y: number;
}

/** Where a box of something this large lies when the whole is drawn in another size. */
export function scaleBox({ x, y, width, height }: Box, whole: Size, drawn: Size): Box {
  const [across, down] = [drawn.width / whole.width, drawn.height / whole.height];
  return { x: x * across, y: y * down, width: width * across, height: height * down };
}
