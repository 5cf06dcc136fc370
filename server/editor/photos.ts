/*
 * Reads and saves the JPEG photo of a product. A photo's revision is computed from its bytes, and
 * a save has to name the revision that the page last saw, or it is refused. Saving returns the
 * record without the picture, which withSentPhoto then adds from the request.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { mostPhotoCharacters, type PosProductEditorDetails, type ProductPhoto } from '../../contract/editor';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';

/**
 * A page sends this back with a product's first photo. It cannot be mistaken for a real revision,
 * which has 32 hex digits.
 */
const noPhoto = 'none';

/**
 * Only the first three bytes are compared; a shorter file gives false.
 */
export const isJpeg = (file: Buffer): boolean => file.subarray(0, 3).equals(Buffer.from([0xff, 0xd8, 0xff]));

type PhotoRecord = Omit<ProductPhoto, 'image'>;

function recordOf(db: Database, { gid, resource, version }: PosProductEditorDetails): PhotoRecord {
  // Reads the revision alone, so that the picture is not loaded just to compare or to answer a
  // save.
  const revision = db.prepare<[number], string>('SELECT revision FROM product_photos WHERE gid = ?').pluck().get(gid);
  const image_revision = revision ?? noPhoto;
  return { photo_protocol: 1, available: true, ai_available: true, gid, resource, version, image_revision };
}

const addressOf = (base64: string): string => `data:image/jpeg;base64,${base64}`;

export function readPhoto(db: Database, details: PosProductEditorDetails): ProductPhoto {
  // Without a photo the image is an empty text, and the record says "none" as its revision.
  const image = db.prepare<[number], Buffer>('SELECT image FROM product_photos WHERE gid = ?').pluck().get(details.gid);
  return { ...recordOf(db, details), image: image ? addressOf(image.toString('base64')) : '' };
}

const readSent = (fields: Fields): string =>
  fields.text('image_base64', { max: mostPhotoCharacters, message: '图片过大，请压缩后重试。' });

/** What answers a save, also a repeated one: its picture is the one that was sent, so none is kept with the reply. */
export const withSentPhoto = (saved: PhotoRecord, fields: Fields): ProductPhoto => ({
  ...saved,
  image: addressOf(readSent(fields)),
});

/** The photo has a revision of its own, so it neither waits for other saves of the product nor disturbs them. */
export function savePhoto(db: Database, details: PosProductEditorDetails, fields: Fields): PhotoRecord {
  if (fields.whole('gid') !== details.gid || fields.text('resource') !== details.resource)
    throw conflict('提交的商品与数据库中的商品不一致，请重新打开商品。');
  // If two devices both start from "none", the first save stores a new revision and the second,
  // still saying "none", is refused.
  if (fields.text('image_revision') !== recordOf(db, details).image_revision)
    throw conflict('商品图片已在其他设备更新，请重新打开商品核对。');
  const image = Buffer.from(readSent(fields), 'base64');
  if (!isJpeg(image)) throw invalidInput('请上传JPEG格式的图片。', 'image_base64');
  // The same bytes give the same revision, so saving an identical picture again does not outdate
  // other pages.
  const revision = createHash('sha256').update(image).digest('hex').slice(0, 32);
  db.prepare('INSERT OR REPLACE INTO product_photos (gid, revision, image) VALUES (?, ?, ?)').run(
    details.gid,
    revision,
    image,
  );
  // Read after the write, so the reply carries the revision that the next save must name.
  return recordOf(db, details);
}
