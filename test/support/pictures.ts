/** What an output shows, pixel by pixel. */
import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';

export interface Picture {
  width: number;
  height: number;
  /** Red, green and blue of each pixel, row by row. */
  data: Uint8Array;
}

export async function pictureOf(page: Page): Promise<Picture> {
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  const input = await page.screenshot();
  const args = ['-v', 'error', '-i', '-', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];
  const data = execFileSync('ffmpeg', args, { input, maxBuffer: 2 ** 28 });
  return { width, height, data };
}

/** The colour in the middle of the page. */
export async function middleOf(page: Page): Promise<number[]> {
  const { width, height, data } = await pictureOf(page);
  const at = 3 * (Math.floor(height / 2) * width + Math.floor(width / 2));
  return [...data.subarray(at, at + 3)];
}
