/*
 * Holds the photo chosen for a product that is still being created, and hands an upload function
 * to whoever saves that product. All state sits in one object: choosing or restoring fills it, the
 * first request for a record or an upload adds the pending upload, and a reset empties it. The
 * existing details module is extended in place, with its reset, draft capture and enabling wrapped
 * so that the photo goes along with the other details. A photo whose upload has an unknown result
 * can be neither replaced nor removed by the user.
 */
import { mostPhotoCharacters } from '../../../contract/editor';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { editorForm, modeOf, setEditorStatus } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { clearPhotoBox, showPhoto } from '../photo-box';
import { allowPhotos } from '../photos-taking/bound';
import { hasPictureName, isJpegAddress, isUsableSize, jpegFrom, tooLargeFile } from '../pictures';
import type { OfflineProductImage } from '../services';
import { type PendingPhoto, pendingPhotoOf, photoAddressOf } from './new-product-upload';

/** The photo of a new product waits here until the product is saved. */

interface HeldPhoto {
  picture: Blob | null;
  /**
   * Null until a record or an upload is first asked for.
   */
  pending: PendingPhoto | null;
  /** It comes from a product that is kept on this device: nobody has to save it for its sake. */
  isKept: boolean;
}

const noPhoto: HeldPhoto = { picture: null, pending: null, isKept: false };
/**
 * A copy, because it is changed in place with Object.assign; noPhoto itself must stay empty for
 * the next clearing.
 */
const held: HeldPhoto = { ...noPhoto };

const jpegHead = 'data:image/jpeg;base64,/9j/';
const pictureTypes = /^image\/(jpeg|png|webp|hei[cf])$/i;

const isCreating = (): boolean => modeOf(editorForm()) === 'create';
/**
 * A plain Blob or a File with an empty name is called product.jpg, which also decides its type in
 * withType.
 */
const nameOf = (picture: Blob): string => (picture instanceof File && picture.name) || 'product.jpg';
const allowRemoval = (isAllowed: boolean): unknown =>
  $('#removePosProductImage')?.toggleAttribute('disabled', !isAllowed);

export function showNewProductPhoto(): void {
  if (!held.picture) return;
  showPhoto(held.picture);
  allowRemoval(true);
}

function clear(): void {
  Object.assign(held, noPhoto);
  clearPhotoBox();
  allowRemoval(false);
}

/** Phones leave out the type of some files; the upload needs it. */
function withType(picture: Blob): Blob {
  const name = nameOf(picture);
  if (picture.type) return picture;
  // An untyped file gets here only after its name has passed as a picture name. So "photo.HEIC"
  // becomes image/heic and "a.JPG" becomes image/jpeg.
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  return new File([picture], name, { type: `image/${extension === 'jpg' ? 'jpeg' : extension}` });
}

function chooseNewProductImage(picture: Blob): void {
  // Every check comes before the first change, so a refused file leaves the photo chosen earlier
  // as it was.
  if (!isCreating()) throw new Error('只有新建商品时才能这样添加图片');
  if (!isUsableSize(picture)) throw new Error(tooLargeFile);
  if (!pictureTypes.test(picture.type) && !hasPictureName(nameOf(picture))) throw new Error('请选择图片文件');
  if (held.pending?.isUncertain) throw new Error('上次图片保存结果未确认，请重新打开商品核对');
  // Dropping the pending upload matters: it was made for the former picture and would send that
  // one.
  Object.assign(held, { picture: withType(picture), pending: null, isKept: false });
  showNewProductPhoto();
  setEditorStatus('图片在保存商品时一起上传');
}

function pendingPhoto(): PendingPhoto | null {
  // An existing pending photo is returned even when the editor has left the create mode; only
  // making a new one needs a picture and that mode.
  if (held.pending || !held.picture || !isCreating()) return held.pending;
  held.pending = pendingPhotoOf(held.picture, (done) => {
    // The next product may have its own photo here by now.
    if (held.pending === done) held.picture = null;
  });
  return held.pending;
}

async function newProductImageRecord(): Promise<OfflineProductImage | null> {
  // The picture is taken out before the wait below, so name, type and data describe the same photo
  // even if another one is chosen meanwhile.
  const { picture } = held;
  // Asking for the record already creates the pending upload, so a stored draft and the later
  // upload carry the same request id.
  const pending = picture && isCreating() ? pendingPhoto() : null;
  if (!picture || !pending) return null;
  const data_url = await photoAddressOf(picture);
  return { name: nameOf(picture), type: picture.type, data_url, request_id: pending.requestId };
}

async function restoreNewProductImage(
  photo: OfflineProductImage | null,
  isCurrent: CurrencyTest = () => true,
): Promise<void> {
  if (!photo) return;
  const { name, type, data_url, request_id } = photo;
  const isPhoto =
    type === 'image/jpeg' && isJpegAddress(data_url, mostPhotoCharacters) && data_url.startsWith(jpegHead);
  // The id must have 8 to 80 letters, digits, underscores or hyphens. A damaged record is rejected
  // before anything held is changed, even if its product is no longer current.
  if (!isPhoto || !/^[\w-]{8,80}$/.test(request_id)) throw new Error('本机照片资料无效，原草稿仍保留');
  if (!isCurrent()) return;
  chooseNewProductImage(jpegFrom(data_url, name || 'product.jpg'));
  // Has to follow the choosing, which sets this mark to false.
  held.isKept = true;
  // The database knows by this id whether it has the photo already.
  const pending = pendingPhoto();
  if (pending) pending.requestId = request_id;
}

function remove(): void {
  if (!isCreating()) return;
  if (held.pending?.isUncertain) {
    setEditorStatus('图片可能已经存上，不能在这里移除；请重新打开商品核对');
    return;
  }
  clear();
  setEditorStatus('图片已移除');
}

/** What the editor does to a new product's details is done to its photo too. */
export function startNewProductPhoto(): void {
  const details = window.VarnoProductEditorDetails;
  // The added member doubles as the sign that this has run already; a second run would wrap the
  // functions twice.
  if (!details || details.chooseNewProductImage) return;
  // The former functions are taken out before they are overwritten; the wrappers below would
  // otherwise call themselves.
  const { reset, captureDraft, enableNewProductControls } = details;
  Object.assign(details, {
    chooseNewProductImage,
    restoreNewProductImage,
    newProductImageRecord,
    captureCreatedImageSave: () => pendingPhoto()?.upload ?? null,
    reset: (...options: Parameters<typeof reset>) => {
      clear();
      allowPhotos(false);
      reset(...options);
    },
    captureDraft: () => {
      const restore = captureDraft();
      // A copy is needed because clear empties the held object in place. The pending photo inside
      // is still shared, so what happens to an upload begun before the capture is known after the
      // restoring too.
      const captured = { ...held };
      return (isCurrent: CurrencyTest) => {
        restore(isCurrent);
        Object.assign(held, captured);
        if (isCurrent()) showNewProductPhoto();
        if (isCreating()) allowPhotos(true);
      };
    },
    enableNewProductControls: () => {
      enableNewProductControls();
      if (isCreating()) allowPhotos(true);
    },
  });
  const { hasTypedProductInput } = services;
  provide({
    // A photo chosen by hand counts as unsaved input even when no field was filled; one from a
    // kept product does not.
    hasTypedProductInput: () => hasTypedProductInput() || (isCreating() && held.picture !== null && !held.isKept),
  });
  $('#removePosProductImage')?.addEventListener('click', remove);
}
