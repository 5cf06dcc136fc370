import { teamPaths } from '../../../contract/team';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { clearAvatarCropReady, pendingAvatarCrop } from './cropping';

export async function saveAvatar(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  const picture = pendingAvatarCrop;
  if (!picture?.size) return services.notice('请先选择一张图片并完成裁剪', true);
  const button = $<HTMLButtonElement>('#saveProfileAvatar');
  const isCurrent = holdCurrent(() => pendingAvatarCrop);
  const body = new FormData();
  body.append('file', picture);
  setWorking(button, true);
  try {
    await services.api(teamPaths.avatar, { method: 'POST', body });
  } catch (error) {
    return showFailure(error);
  } finally {
    setWorking(button, false);
    if (button) button.disabled = !pendingAvatarCrop;
  }
  // Another photo may have been chosen in the meantime: that one is still to be saved.
  if (isCurrent()) dropPreparedAvatar();
  showChangedAvatar('头像已保存');
}

export function dropPreparedAvatar(): void {
  $<HTMLFormElement>('#profileAvatarForm')?.reset();
  clearAvatarCropReady();
}

export function showChangedAvatar(message: string): void {
  services.notice(message);
  // The picture is saved, whether it can be shown at once or not.
  void services.loadAccount().catch(() => {});
}
