import type { ReplacementCheck } from '../../../contract/people';

const reasonTexts: Readonly<Record<string, string>> = {
  replacement_number_policy_pending: '更换后店内编号怎么处理还没有确定',
  device_rebinding_not_implemented: '还不支持把账号换到另一台设备',
  active_shift: '当前还有活动班次，请先按原流程结班',
  active_legacy_shift: '原收银流程还有活动班次，请先结班',
};

/** Whether somebody's device can be replaced by another, in words. */
export function replacementText({ reasons }: ReplacementCheck): string {
  if (reasons.length === 0) return '可以更换设备。';
  return `暂时不能更换设备：${reasons.map((reason) => reasonTexts[reason] ?? '还有一项需要店主核对').join('；')}`;
}
