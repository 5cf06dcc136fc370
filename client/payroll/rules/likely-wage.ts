import type { PayrollInput } from '../../../contract/payroll-settlement';
import { money } from '../../ui/numbers/amounts';

/** Nobody earns less, not even in an hour, and hardly anything costs less: a few zeros are missing. */
const leastLikelyAmount = 1000;
const lookAgain = '请看看是不是少写了几个零。';

/** What is odd about the amount, for whoever is about to pay or keep it; empty when nothing is. */
export const wageDoubt = (amount: number): string =>
  amount < leastLikelyAmount ? `基础工资只有 ${money(amount)}。${lookAgain}` : '';

/** The same for what is added to the wage or kept from it: rice for "11.900" would cost 11.90. */
export function smallAmountsDoubt({ purchases, otherBonus, otherDeduction }: PayrollInput): string {
  const amounts = [
    ...purchases.map(({ name, amount }) => ({ label: name.trim() || '员工购物', amount })),
    { label: '其他奖金 / 补贴', amount: otherBonus },
    { label: '其他扣款', amount: otherDeduction },
  ];
  const small = amounts.filter(({ amount }) => amount > 0 && amount < leastLikelyAmount);
  if (!small.length) return '';
  return `${small.map(({ label, amount }) => `${label}只有 ${money(amount)}`).join('，')}。${lookAgain}`;
}

/** Asks only where the amount is odd. */
export async function isWageMeant(amount: number): Promise<boolean> {
  if (!wageDoubt(amount)) return true;
  const answer = await window.LumatraDialog?.confirm({
    icon: '薪',
    title: `基础工资是 ${money(amount)} 吗？`,
    message: lookAgain,
    confirmText: '金额没错',
    cancelText: '返回修改',
    focusCancel: true,
  });
  return answer === true;
}
