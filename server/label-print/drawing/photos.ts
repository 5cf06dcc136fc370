import { createCanvas, type Image, loadImage } from '@napi-rs/canvas';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { Dots } from '../../../client/label-print/drawing/dots';
import type { Room } from '../../../client/label-print/drawing/text-block';
import { ditheredDots } from './dithering';
import type { DrawingOrder } from './draw-labels';

export type OpenPhoto = Image;

/** Pages save much smaller ones. Open, each pixel takes four bytes. */
const mostPixels = 40_000_000;

/** Read where they are drawn: those of five hundred products are too much to hand from thread to thread. */
export class ProductPhotos {
  private readonly store: Database | null;

  constructor(file: string | undefined) {
    this.store = file === undefined ? null : new BetterSqlite3(file, { readonly: true, fileMustExist: true });
  }

  /** Null for a product without one. */
  async open({ product: { gid }, photo }: DrawingOrder['labels'][0]): Promise<OpenPhoto | null> {
    if (!photo || !this.store) return null;
    const image = this.store
      .prepare<[number, string], Buffer>('SELECT image FROM product_photos WHERE gid = ? AND revision = ?')
      .pluck()
      .get(gid, photo);
    // A file that can't be read is no photo, and the price counts more.
    return image && mayBeOpened(image) ? loadImage(image).catch(() => null) : null;
  }

  close(): void {
    this.store?.close();
  }
}

/** A file of a few kilobytes may call itself a picture of gigabytes, and would fill the shop's computer. */
function mayBeOpened(jpeg: Buffer): boolean {
  const pixels = pixelsOf(jpeg);
  return pixels > 0 && pixels <= mostPixels;
}

/** As the first frame of a JPEG tells; 0 for any other file. */
function pixelsOf(jpeg: Buffer): number {
  if (jpeg[0] !== 0xff || jpeg[1] !== 0xd8) return 0;
  for (let at = 2; at + 9 <= jpeg.length; ) {
    const mark = jpeg[at] === 0xff ? (jpeg[at + 1] ?? 0) : 0;
    if (isFrame(mark)) return jpeg.readUInt16BE(at + 5) * jpeg.readUInt16BE(at + 7);
    // Whatever else stands between two parts is passed over.
    at += hasLength(mark) ? 2 + jpeg.readUInt16BE(at + 2) : 1;
  }
  return 0;
}

const isFrame = (mark: number): boolean => mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark);
const hasLength = (mark: number): boolean => mark >= 0xc4 && mark !== 0xff && !(mark >= 0xd0 && mark <= 0xd8);

/** As large as it fits. */
export function photoDots(photo: OpenPhoto, room: Room): Dots {
  const scale = Math.min(room.width / photo.width, room.height / photo.height);
  const width = Math.max(1, Math.floor(photo.width * scale));
  const height = Math.max(1, Math.floor(photo.height * scale));
  const pen = createCanvas(width, height).getContext('2d');
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, width, height);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(photo, 0, 0, width, height);
  return ditheredDots({ width, height, data: pen.getImageData(0, 0, width, height).data });
}
