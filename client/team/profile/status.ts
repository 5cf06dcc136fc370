import type { PersonProfileRecord } from '../../../contract/people';
import { confirmDismissal } from '../fields/dismissal';
import { isCashierDevice, type ProfilePanel } from './panel';

/** Shuts somebody out with one press, or lets her in again. */
export function createStatusButton(panel: ProfilePanel, profile: PersonProfileRecord): HTMLButtonElement {
  const isDevice = isCashierDevice(panel.person, profile);
  if (profile.status !== 'active') return panel.button('重新启用', () => setStatus(panel, profile, 'active'));
  const dismiss = async (): Promise<void> => {
    const name = isDevice ? profile.device_name : profile.display_name;
    if (await confirmDismissal(name, panel.isLive)) await setStatus(panel, profile, 'disabled');
  };
  return panel.button(isDevice ? '停用设备' : '停用人员', dismiss, 'danger');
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
