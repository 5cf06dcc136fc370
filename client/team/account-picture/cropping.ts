/*
 * Leads a chosen file through checking, loading and cropping to pendingAvatarCrop, the file that
 * saving.ts uploads. openAvatarCropFromFile loads the picture into the shared avatarCropState, and
 * confirmAvatarCrop exports what the canvas shows. Both wait for asynchronous work, so each
 * compares avatarCropRequest afterwards and drops its result if another file was chosen or the
 * dialog closed meanwhile. The loaded picture and the preview each hold an address that has to be
 * released.
 */
import { largestPhoto } from '../../../contract/team';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { avatarCropState, cropCanvas, drawAvatarCrop, zoomSlider } from './crop-canvas';
import { coveringScale } from './crop-rules';
import { isSupportedAvatarFile, type LoadedPicture, loadAvatarCropImage, releasePicture } from './picture-loading';

/** From a chosen photo to the square that is ready to be saved. */

/** Ready to be saved. */
export let pendingAvatarCrop: File | null = null;
/**
 * Belongs to avatarCropState.image; releaseAvatarCropSource gives up both together.
 */
let avatarCropSourceUrl = '';
let avatarCropPreviewUrl = '';
/** Another one with every chosen file and every closing: what began before is dropped. */
let avatarCropRequest = 0;

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#avatarCropDialog');
const fileField = (): HTMLInputElement | null => $<HTMLInputElement>('#profileAvatarFile');
const preview = (): HTMLImageElement | null => $<HTMLImageElement>('#avatarCropPreview');
const saveButton = (): HTMLButtonElement | null => $<HTMLButtonElement>('#saveProfileAvatar');

/**
 * Answers the message to show, or an empty text when the file will do. The size is checked first,
 * so a file that is too large gets that message whatever its type.
 */
function fileProblem(file: File): string {
  if (file.size > largestPhoto) return '图片超过 10 MB，请换一张小一些的';
  return isSupportedAvatarFile(file) ? '' : '请选择 JPG、PNG、WebP 或 HEIC 图片';
}

export async function openAvatarCropFromFile(): Promise<void> {
  // Raised even if no usable file follows, so that a picture still loading can't appear after this
  // choice.
  avatarCropRequest += 1;
  clearAvatarCropReady();
  releaseAvatarCropSource();
  const field = fileField();
  const file = field?.files?.[0];
  if (!field || !file) return;
  const problem = fileProblem(file);
  if (problem) {
    field.value = '';
    services.notice(problem, true);
    return;
  }
  setAvatarCropLoading(true);
  if (!dialog()?.open) dialog()?.showModal();
  const isCurrent = holdCurrent(() => avatarCropRequest);
  try {
    const picture = await loadAvatarCropImage(file);
    // beginCrop takes over the picture. One that comes too late has no owner, so it is released
    // here.
    if (isCurrent()) beginCrop(picture);
    else releasePicture(picture);
  } catch (error) {
    // Checked before closing, or the failure of an earlier file would close the dialog of the
    // newer one.
    if (!isCurrent()) return;
    closeAvatarCrop();
    showFailure(error);
  }
}

function beginCrop({ image, url }: LoadedPicture): void {
  const canvas = cropCanvas();
  if (!canvas) return;
  avatarCropSourceUrl = url;
  // Changes the object in place because crop-canvas works on the same one. Zoom and offsets start
  // afresh; the last picture's place would not fit this one.
  Object.assign(avatarCropState, { image, baseScale: coveringScale(image, canvas), zoom: 1, offsetX: 0, offsetY: 0 });
  drawAvatarCrop();
  setAvatarCropLoading(false);
}

function setAvatarCropLoading(isLoading: boolean): void {
  dialog()?.toggleAttribute('data-loading', isLoading);
  $('#avatarCropLoading')?.toggleAttribute('hidden', !isLoading);
  const slider = zoomSlider();
  if (slider) slider.disabled = isLoading;
  const confirm = $<HTMLButtonElement>('#confirmAvatarCrop');
  if (confirm) confirm.disabled = isLoading;
}

export async function confirmAvatarCrop(): Promise<void> {
  const canvas = cropCanvas();
  if (!avatarCropState.image || !canvas) return;
  // toBlob answers later, and by then the dialog may have been cancelled.
  const isCurrent = holdCurrent(() => avatarCropRequest);
  const type = 'image/jpeg';
  const picture = await new Promise<Blob | null>((done) => canvas.toBlob(done, type));
  if (!isCurrent()) return;
  if (!picture) return services.notice('裁剪没有完成，请再试一次', true);
  // Has to precede the next lines: afterwards it would throw away the new file and revoke the new
  // preview's address.
  clearAvatarCropReady();
  pendingAvatarCrop = new File([picture], 'avatar.jpg', { type, lastModified: Date.now() });
  avatarCropPreviewUrl = URL.createObjectURL(picture);
  preview()?.setAttribute('src', avatarCropPreviewUrl);
  showReady(true);
  // The chosen file stays in the field, as the crop made from it is still to be saved.
  closeAvatarCrop({ clearInput: false });
  services.notice('头像已裁剪，点“保存头像”后生效');
}

function showReady(isReady: boolean): void {
  $('#avatarCropReady')?.toggleAttribute('hidden', !isReady);
  const save = saveButton();
  if (save) save.disabled = !isReady;
}

export function clearAvatarCropReady(): void {
  pendingAvatarCrop = null;
  showReady(false);
  preview()?.removeAttribute('src');
  URL.revokeObjectURL(avatarCropPreviewUrl);
  avatarCropPreviewUrl = '';
}

export function cancelAvatarCrop(): void {
  clearAvatarCropReady();
  closeAvatarCrop();
}

function closeAvatarCrop({ clearInput = true } = {}): void {
  // A load or an export still under way now counts as outdated.
  avatarCropRequest += 1;
  if (dialog()?.open) dialog()?.close();
  releaseAvatarCropSource();
  // A finger still down as the dialog closes would otherwise stay recorded and take one of the two
  // places in the next crop.
  avatarCropState.pointers.clear();
  cropCanvas()?.classList.remove('dragging');
  const field = fileField();
  if (clearInput && field) field.value = '';
}

function releaseAvatarCropSource(): void {
  releasePicture({ image: avatarCropState.image, url: avatarCropSourceUrl });
  avatarCropSourceUrl = '';
  // A closed bitmap can't be drawn any more; with null here, drawAvatarCrop stops before trying.
  avatarCropState.image = null;
  // The next one would begin under the last one's picture.
  const canvas = cropCanvas();
  canvas?.getContext('2d')?.clearRect(0, 0, canvas.width, canvas.height);
}
