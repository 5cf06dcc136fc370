import { money } from '../../ui/numbers/amounts';

/**
 * Nobody earns less, not even in an hour. Whoever types a point between the thousands, as they are written here, gets
 * less: the fields take "500.000" for 500.
 */
const leastLikelyWage = 1000;
const howToType = '千位之间请用逗号：五十万写成 500,000。';

/** What is odd about the amount, for whoever is about to pay or keep it; empty when nothing is. */
export const wageDoubt = (amount: number): string =>
  amount < leastLikelyWage ? `基础工资只有 ${money(amount)}。${howToType}` : '';

/** Asks only where the amount is odd. */
export async function isWageMeant(amount: number): Promise<boolean> {
  if (!wageDoubt(amount)) return true;
  const answer = await window.LumatraDialog?.confirm({
    icon: '薪',
    title: `基础工资是 ${money(amount)} 吗？`,
    message: howToType,
    confirmText: '金额没错',
    cancelText: '返回修改',
    focusCancel: true,
  });
  return answer === true;
}
