/*
 * Prints by writing PNG files, then removes the oldest beyond the limit. Names begin with the
 * time, so sorting them sorts by age.
 */
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PrintedPicture } from './paper-pdf';
import type { PrintOutcome } from './printers';

/** Its paper lies in the data folder, as pictures. */
export const demonstrationQueue = '演示打印机';
const mostKept = 1000;

export async function printAsPictures(dataDir: string, pictures: readonly PrintedPicture[]): Promise<PrintOutcome> {
  const folder = join(dataDir, 'paper');
  const begun = new Date().toISOString().replaceAll(/[-:.]/g, '');
  try {
    await mkdir(folder, { recursive: true });
    // One file for each picture, however many copies: the second picture, wanted three times, ends
    // in `-002-x3.png`.
    for (const [index, { png, copies }] of pictures.entries())
      await writeFile(join(folder, `${begun}-${String(index + 1).padStart(3, '0')}-x${copies}.png`), png);
    const all = (await readdir(folder)).sort();
    // Of 1003 files the first three go; up to 1000, none.
    await Promise.all(all.slice(0, -mostKept).map((name) => rm(join(folder, name), { force: true })));
    return { status: 'SUBMITTED_TO_OS', message: '' };
  } catch (error) {
    console.error('The demonstration printer has no paper:', error);
    // Uncertain, since some pictures may already be written.
    return { status: 'DELIVERY_UNCERTAIN', message: '演示打印机写不进数据文件夹，请检查磁盘。' };
  }
}
