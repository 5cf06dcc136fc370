/*
 * Redraws a photo on a canvas with its sides swapped.
 */
import { canvasOf, jpegOf, openPicture, retouchQuality } from '../pictures';

/** A quarter turn clockwise. */
export async function turnPhoto(photo: Blob): Promise<Blob> {
  const picture = await openPicture(photo);
  const { naturalWidth: width, naturalHeight: height } = picture;
  const { canvas, brush } = canvasOf(height, width);
  // The rotation swings the picture left of the origin; this shift brings it back.
  brush.translate(height, 0);
  brush.rotate(Math.PI / 2);
  brush.drawImage(picture, 0, 0);
  return jpegOf(canvas, retouchQuality);
}
