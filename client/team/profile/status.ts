import type { PersonProfileRecord } from '../../../contract/people';
import { isCashierDevice, type ProfilePanel } from './panel';

/** Shuts somebody out with one press, or lets her in again. */
export function createStatusButton(panel: ProfilePanel, profile: PersonProfileRecord): HTMLButtonElement {
  const isDevice = isCashierDevice(panel.person, profile);
  if (profile.status !== 'active') return panel.button('重新启用', () => setStatus(panel, profile, 'active'));
  const dismiss = async (): Promise<void> => {
    if (await confirmDismissal(panel, profile, isDevice)) await setStatus(panel, profile, 'disabled');
  };
  return panel.button(isDevice ? '停用设备' : '停用人员', dismiss, 'danger');
}

/** Asked although it can be undone: whoever is serving a customer would be thrown out in the middle. */
async function confirmDismissal(
  panel: ProfilePanel,
  profile: PersonProfileRecord,
  isDevice: boolean,
): Promise<boolean> {
  const name = isDevice ? profile.device_name : profile.display_name;
  const isConfirmed = await window.LumatraDialog?.confirm({
    icon: '停',
    title: `停用“${name}”？`,
    message: '会马上退出登录，正在做的事随即中断。\n销售记录和资料都保留，以后可以重新启用。',
    confirmText: '停用',
    focusCancel: true,
    isCurrent: panel.isLive,
  });
  return isConfirmed === true && panel.isLive();
}

async function setStatus(
  panel: ProfilePanel,
  profile: PersonProfileRecord,
  status: 'active' | 'disabled',
): Promise<void> {
  await panel.ask('status', { status });
  // Drawn before it is read anew: should that fail, the key that undoes it must be there all the same.
  panel.draw({ ...profile, status });
  await panel.reload();
  panel.tell(status === 'disabled' ? '人员已停用，当前会话立即失效，销售记录和历史资料已保留。' : '人员已重新启用。');
  await panel.afterChange();
}
