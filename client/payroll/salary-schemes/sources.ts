import type { SalaryIndexKey, SalaryScheme } from '../../../contract/payroll';

/** The official series that each scheme looks at. */
export const salarySchemeSources: Readonly<Record<SalaryScheme, readonly SalaryIndexKey[]>> = {
  icl: ['icl'],
  ipc: ['ipc'],
  mixed: ['ipc', 'ripte'],
  salary_index: ['salary_index'],
};
