import { $ } from '../../core/dom';
import { clearPhotoBox, sayInPhotoBox, showStoredPhoto, showsPhoto } from '../photo-box';
import { bound, type PhotoProduct, readPhoto } from '../photos-taking/bound';
import { isJpegAddress } from '../pictures';

/** A longer text would be no photo that the product's pages have saved. */
const mostCharacters = 3_145_727;

const viewKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#viewPosProductImage');

/** Reads the photo anew and shows it, or says that there is none. */
export async function showProductPhoto(product: PhotoProduct): Promise<void> {
  if (bound.product !== product || !product.isCurrent() || product.isBlocked || product.isLoading) return;
  product.isLoading = true;
  product.showings += 1;
  const { showings } = product;
  const isCurrent = (): boolean => bound.product === product && product.isCurrent() && product.showings === showings;
  viewKey()?.toggleAttribute('disabled', true);
  if (!showsPhoto()) sayInPhotoBox('图片加载中…');
  try {
    await readAndShow(product, isCurrent);
  } catch {
    // Whatever went wrong, the user can only try again.
    if (isCurrent()) {
      product.read = null;
      sayInPhotoBox('图片加载失败，点击查看重试');
    }
  } finally {
    if (bound.product === product) {
      product.isLoading = false;
      viewKey()?.toggleAttribute('disabled', false);
    }
  }
}

async function readAndShow(product: PhotoProduct, isCurrent: () => boolean): Promise<void> {
  product.read = null;
  const read = await readPhoto(product);
  if (!isCurrent()) return;
  if (read.status === 'rejected') throw read.reason;
  const { image } = read.value;
  if (!image) clearPhotoBox('还没有图片');
  else if (isJpegAddress(image, mostCharacters)) await showStoredPhoto(image, isCurrent);
  else throw new Error('The photo is no JPEG file or too long.');
}
