import { $ } from '../../core/dom';
import { bindCropCanvas } from './crop-canvas';
import { cancelAvatarCrop, confirmAvatarCrop, openAvatarCropFromFile } from './cropping';
import { bindDefaultAvatars } from './default-pictures';
import { saveAvatar } from './saving';

/** The picture by which others know the signed-in user: a photo of his own, a drawing, or the first letter of his name. */
export function startAccountPicture(): void {
  const field = $<HTMLInputElement>('#profileAvatarFile');
  $('#chooseProfileAvatar')?.addEventListener('click', () => {
    // Whoever takes the same photo again wants to cut it anew.
    if (field) field.value = '';
    field?.click();
  });
  field?.addEventListener('change', () => void openAvatarCropFromFile());
  $('#profileAvatarForm')?.addEventListener('submit', (event) => void saveAvatar(event));
  bindCropCanvas();
  $('#confirmAvatarCrop')?.addEventListener('click', () => void confirmAvatarCrop());
  for (const button of document.querySelectorAll('[data-cancel-avatar-crop]'))
    button.addEventListener('click', cancelAvatarCrop);
  $('#avatarCropDialog')?.addEventListener('cancel', (event) => {
    event.preventDefault();
    cancelAvatarCrop();
  });
  bindDefaultAvatars();
}
