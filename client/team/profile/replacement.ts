/*
 * Puts the result of a replacement check into words: the reasons against it, or the next step when
 * there are none.
 */
import type { PersonProfileRecord, ReplacementCheck } from '../../../contract/people';

const reasonTexts: Readonly<Record<string, string>> = {
  replacement_number_policy_pending: '更换后店内编号怎么处理还没有确定',
  device_rebinding_not_implemented: '还不支持把账号换到另一台设备',
  active_shift: '当前还有活动班次，请先按原流程结班',
  active_legacy_shift: '原收银流程还有活动班次，请先结班',
};

/** Whether somebody's device can be replaced by another, in words, and how. */
export function replacementText({ reasons }: ReplacementCheck, profile: PersonProfileRecord): string {
  if (reasons.length === 0) return `可以更换设备。${wayToNextDevice(profile)}`;
  // A code without a text of its own still counts as an obstacle and gets a general wording.
  return `暂时不能更换设备：${reasons.map((reason) => reasonTexts[reason] ?? '还有一项需要店主核对').join('；')}`;
}

/**
 * The order matters: where both codes could be made, the reset code is named.
 */
function wayToNextDevice({ status, can_activate, can_reset }: PersonProfileRecord): string {
  if (can_reset) return '生成密码重置码，在新设备上使用。';
  if (can_activate) return '生成授权码，在新设备上使用。';
  return status === 'active' ? '请店主生成密码重置码。' : '请先重新启用此人员。';
}
