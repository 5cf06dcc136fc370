/*
 * Saves the photo in the dialog. For an existing product it is posted together with the identity
 * and revision that the earlier read returned; for a new one it is handed to the editor's details.
 * One shared flag keeps a second save, closing and retaking out until the attempt is over. A
 * failure blocks further photos for this product until it is opened anew.
 */
import type { ProductPhoto, ProductPhotoUpload } from '../../../contract/editor';
import { randomHex } from '../../core/bytes';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { sayInPhotoBox, showPhoto, showsPhoto } from '../photo-box';
import { base64Of, dataAddressOf } from '../pictures';
import { allowPhotos, bound, photoPath } from './bound';
import { closeCapture, endRetouch, isValid, messageOf, type PhotoCapture, say } from './capture';

/**
 * Starts with a full stop because it is appended to an error message.
 */
const advice = '。商品的其他修改不受影响；请关闭商品后重新打开，核对图片再试';

/** "使用照片": the photo goes to its product, or waits with a new one until that exists. */
export async function usePhoto(capture: PhotoCapture): Promise<void> {
  const { photo, product } = capture;
  if (!isValid(capture) || !photo || capture.isChanging || bound.isSaving) return;
  // Set before the first wait, so that a second click finds it.
  bound.isSaving = true;
  for (const key of capture.dialog.querySelectorAll('button')) key.disabled = true;
  // Retouching ends here, while the blob to save is already held in `photo`.
  endRetouch(capture);
  capture.use.disabled = true;
  say(capture, '正在保存图片…');
  try {
    if (product.isNew) keepForNewProduct(photo);
    else await upload(capture, photo);
  } catch (error) {
    if (isValid(capture)) showFailure(capture, error);
  } finally {
    bound.isSaving = false;
  }
}

function keepForNewProduct(photo: Blob): void {
  const details = window.VarnoProductEditorDetails;
  if (!details?.chooseNewProductImage) throw new Error('新商品暂时不能添加图片');
  details.chooseNewProductImage(photo);
  closeCapture();
  services.notice('图片已选好');
}

async function upload(capture: PhotoCapture, photo: Blob): Promise<void> {
  const { product } = capture;
  // This read began when the dialog opened, so it is often settled by now.
  const read = await capture.read;
  if (!isValid(capture)) return;
  if (read?.status === 'rejected') throw read.reason;
  const target = read?.value;
  if (target?.photo_protocol !== 1 || !target.image_revision) throw new Error('这件商品现在不能保存图片');
  const encoded = base64Of(await dataAddressOf(photo));
  if (!isValid(capture)) return;
  const { gid, resource, version, image_revision } = target;
  const body: ProductPhotoUpload = {
    ...{ gid, resource, version, image_revision },
    request_id: randomHex(),
    image_base64: encoded,
  };
  const reply = await services.api<ProductPhoto>(photoPath(product.barcode), { method: 'POST', json: body });
  if (!isValid(capture)) return;
  // A preview still loading from before now counts as older and can't cover this photo.
  product.showings += 1;
  // The old read holds the revision from before the upload; the next use has to fetch a new one.
  product.read = null;
  window.VarnoProductEditorDetails?.photoSaved?.(reply);
  showPhoto(photo);
  closeCapture();
  services.notice('商品图片已保存');
}

/** The database may have the photo all the same: only a product that is opened anew shows which one it has. */
function showFailure(capture: PhotoCapture, error: unknown): void {
  capture.product.isBlocked = true;
  allowPhotos(false);
  $('#viewPosProductImage')?.toggleAttribute('disabled', true);
  if (!showsPhoto()) sayInPhotoBox('图片待核对');
  // A final 。 or ！ is cut off, as the advice brings its own: "失败！" becomes "失败。商品的…".
  say(capture, messageOf(error, '图片没有保存成功').replace(/[。！]$/, '') + advice);
  // The other keys stay disabled, which leaves closing as the only way on.
  capture.cancel.disabled = false;
}
