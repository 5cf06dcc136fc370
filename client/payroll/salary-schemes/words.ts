import type { SalaryAdjustment, SalaryScheme } from '../../../contract/payroll';
import { quantity, wholeMoney } from '../../ui/numbers/amounts';
import { isMonth } from './points';

export const salaryMethodLabels: Readonly<Record<SalaryScheme, string>> = {
  icl: 'ICL 官方日指数',
  ipc: 'IPC 保持购买力',
  mixed: 'IPC + RIPTE 均衡',
  salary_index: '工资指数跟随市场',
};

/** Also of a scheme that an older or newer release has saved. */
export const methodLabel = ({ calculation_method }: Pick<SalaryAdjustment, 'calculation_method'>): string =>
  salaryMethodLabels[calculation_method] ?? calculation_method;

/** "$ 1.071.283" */
export const salaryMoney = (amount: number): string => (Number.isFinite(amount) ? wholeMoney(amount) : '—');

/** "2025年3月"; a day stays as it is. */
export function salaryPeriodLabel(value: string | null | undefined): string {
  if (!value) return '—';
  return isMonth(value) ? `${value.slice(0, 4)}年${Number(value.slice(5))}月` : value;
}

/** Without its sign: the words around it tell the direction. */
export function changeText(percent: number): string {
  const numbers = window.VarnoArgentinaNumbers;
  return `${numbers ? numbers.format(numbers.round2(percent)) : quantity(percent, { atLeast: 1, atMost: 1 })}%`;
}

export function salaryTrendText(factor: number): string {
  const percent = (factor - 1) * 100;
  if (!Number.isFinite(percent)) return '涨幅未知';
  if (percent > 0) return `上涨 ${changeText(percent)}`;
  if (percent < 0) return `下降 ${changeText(-percent)}`;
  return '没有变化';
}
