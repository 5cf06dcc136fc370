/*
 * Puts a batch preview into one line of text: what the price rule does, then how many products are
 * chosen, will change and have problems. batchPreviewSummary joins the parts that ruleParts
 * collects, and ruleParts has batchRuleValueText write each value with its sign and unit. A rule
 * that yields no parts leaves the counts standing alone.
 */
import type { BatchPreview, BatchPriceRule } from '../../../contract/catalog';
import { count } from '../../ui/numbers/amounts';
import { batchMoneyText } from './values';

/** What the rule does and to how many products, in a line. */

type RuleMode = BatchPriceRule['mode'];

export const batchModeNames: Readonly<Record<RuleMode, string>> = {
  fixed: '按填写的内容修改',
  percent: '按百分比调整',
  amount: '按金额增减',
  import: '按价格表修改',
};

const basisNames = { cost: '按成本价', carton: '按整箱价' } as const;

const roundings: Readonly<Record<BatchPriceRule['retail_rounding'], string>> = {
  none: '不改动（不取整）',
  unit: '个位',
  ten: '十位',
  fifty: '50',
  hundred: '百位',
};

function batchRuleValueText(value: string | null, mode: RuleMode): string {
  if (value === null) return '留空';
  const plus = mode === 'fixed' ? '' : '+';
  // Outside fixed mode a value is a change, so a rise gets a plus; a fixed value is the price
  // itself and gets none.
  const sign = value.startsWith('-') ? '-' : plus;
  const size = value.replace('-', '');
  if (mode === 'percent') return `${sign}${size.replace('.', ',')}%`;
  // The money text brings its own dollar sign, which is cut off so that plus or minus can stand
  // before it: '-3' becomes '-$ 3,00', not '$ -3,00'.
  return `${sign}$\u00a0${batchMoneyText(size).replace(/^\$\s*/, '')}`;
}

function ruleParts({ mode, basis, linked_value: linked, retail_value, retail_rounding }: BatchPriceRule): string[] {
  const parts: string[] = [];
  if (linked !== null && basis) parts.push(`${basisNames[basis]} ${batchRuleValueText(linked, mode)} 计算`);
  // A price that all have in common stands beside each product.
  if (mode === 'fixed' || retail_value === null) return parts;
  parts.push(`零售价 ${batchRuleValueText(retail_value, mode)}`);
  if (retail_rounding !== 'none') parts.push(`取整 ${roundings[retail_rounding]}`);
  return parts;
}

export function batchPreviewSummary({ rule, total_count, modified_count, error_count }: BatchPreview): string {
  const parts = ruleParts(rule).join('，');
  const counts = `已选 ${count(total_count)} 件，会修改 ${count(modified_count)} 件，有问题 ${count(error_count)} 件`;
  // An empty text is falsy, so without parts the semicolon goes too.
  return `${parts && `${parts}；`}${counts}`;
}
