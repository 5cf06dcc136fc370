import { createCanvas, type Image, loadImage } from '@napi-rs/canvas';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { Dots } from '../../../client/label-print/drawing/dots';
import type { Room } from '../../../client/label-print/drawing/text-block';
import { hasFewSteps, jpegPixels } from '../../requests/jpeg-pixels';
import { ditheredDots } from './dithering';
import type { DrawingOrder } from './draw-labels';

export type OpenPhoto = Image;

/** Pages save much smaller ones. Open, each pixel takes four bytes. */
const mostPixels = 40_000_000;
const mayBeOpened = (photo: Buffer): boolean => {
  const pixels = jpegPixels(photo);
  return pixels > 0 && pixels <= mostPixels && hasFewSteps(photo);
};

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
