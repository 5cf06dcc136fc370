import { type ScaleLabelRule, usualScaleRule } from '../../../contract/scale-labels';

/** The rule that a first label shows. */
export function ruleFromSample(code: string): ScaleLabelRule {
  const [prefix] = /^2[06](?=\d{11}$)/.exec(code) ?? [];
  if (!prefix) throw new Error('请输入标签上的 13 位数字，以 20 或 26 开头。');
  return { ...usualScaleRule, prefixes: [prefix] };
}
