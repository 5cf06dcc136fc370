/*
 * Redraws one sent picture in a worker thread and posts the result, or the failure, through
 * `fileMessage`. The file's own statement of its kind and size is checked first, because decoding
 * is the step that takes memory. Then the picture is decoded, scaled onto a white canvas and
 * encoded as JPEG.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { createCanvas, type Image, loadImage } from '@napi-rs/canvas';
import convertHeic from 'heic-convert';
import { fileMessage } from '../../reading/sent-files';
import { invalidInput } from '../../requests/errors';
import { hasFewSteps } from '../../requests/jpeg-pixels';
import { type PictureFile, pictureFile } from './picture-file';

export interface SentPicture {
  content: Uint8Array;
  /** `avatar` cuts a square from the middle. */
  use: 'cropping' | 'avatar';
}

/** What phones take at their finest. Open, each pixel takes four bytes. */
const mostPixels = 51_000_000;
const longestSide = 2048;
const avatarSide = 512;

/** Whatever came, the answer is a new JPEG: nothing else that was in the file is in it. */
async function redraw({ content, use }: SentPicture): Promise<Uint8Array> {
  // A view of the same bytes, not a copy; the offset matters when `content` is a slice of a larger
  // buffer.
  const file = Buffer.from(content.buffer, content.byteOffset, content.byteLength);
  const picture = await open(file, requirePicture(file));
  const { width, height } = picture;
  const shorter = Math.min(width, height);
  const cut = use === 'avatar' ? { width: shorter, height: shorter } : { width, height };
  // An avatar always ends at 512, so a shorter side of 256 is doubled. For cropping, the 1 keeps
  // small pictures from growing.
  const scale = use === 'avatar' ? avatarSide / shorter : Math.min(1, longestSide / Math.max(width, height));

  // A strip of 10000×1 would round to a height of 0, so each side is at least 1.
  const canvas = createCanvas(Math.max(1, Math.round(cut.width * scale)), Math.max(1, Math.round(cut.height * scale)));
  const pen = canvas.getContext('2d');
  // What is transparent would become black.
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.imageSmoothingQuality = 'high';
  // For an avatar from 4000×3000 the cut is 3000 wide and starts at 500, 0.
  const [left, top] = [(width - cut.width) / 2, (height - cut.height) / 2];
  pen.drawImage(picture, left, top, cut.width, cut.height, 0, 0, canvas.width, canvas.height);
  return canvas.encode('jpeg', 88);
}

function requirePicture(file: Buffer): PictureFile {
  const picture = pictureFile(file);
  if (!picture) throw invalidInput('这个文件不是图片。请选择 JPG、PNG、WebP 或 HEIC 图片。', 'file');
  if (picture.pixels > mostPixels || (picture.kind === 'jpeg' && !hasFewSteps(file)))
    throw invalidInput('这张图片的尺寸太大，打不开。请换一张小一些的，或先截图再选择。', 'file');
  return picture;
}

async function open(file: Buffer, { kind, pixels }: PictureFile): Promise<Image> {
  // A HEIC whose size wasn't found also counts as 0 and would pass the limit on pixels, so it must
  // stop here before it is decoded.
  if (pixels === 0) throw new Error('The picture has no size.');
  return loadImage(kind === 'heic' ? Buffer.from(await convertHeic({ buffer: file, format: 'JPEG' })) : file);
}

parentPort?.postMessage(await fileMessage(() => redraw(workerData.data)));
