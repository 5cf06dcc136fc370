import { $ } from '../core/dom';

/** The editor's picture of its product, or a few words in its place. */

const photoBoxText = '商品图片';

let address = '';

const image = (): HTMLImageElement | null => $<HTMLImageElement>('#posProductImage');

export const showsPhoto = (): boolean => image()?.classList.contains('hidden') === false;

function release(): void {
  if (address) URL.revokeObjectURL(address);
  address = '';
}

export function sayInPhotoBox(text: string): void {
  const caption = $('#posProductImagePreview span');
  if (!caption) return;
  caption.textContent = text;
  caption.classList.remove('hidden');
}

/** The picture has been decoded, or is decoded at once. */
function reveal(): void {
  image()?.classList.remove('hidden');
  $('#posProductImagePreview span')?.classList.add('hidden');
}

export function showPhoto(photo: Blob): void {
  const shown = image();
  if (!shown) return;
  release();
  address = URL.createObjectURL(photo);
  shown.src = address;
  reveal();
}

/** Shows it once it is decoded, unless something else is shown by then. */
export async function showStoredPhoto(dataAddress: string, isCurrent: () => boolean): Promise<void> {
  const shown = image();
  if (!shown) return;
  const picture = new Image();
  picture.src = dataAddress;
  await picture.decode();
  if (!isCurrent()) return;
  release();
  shown.src = dataAddress;
  reveal();
}

export function clearPhotoBox(text = photoBoxText): void {
  release();
  image()?.removeAttribute('src');
  image()?.classList.add('hidden');
  sayInPhotoBox(text);
}
