import type { CashierRecord } from '../../../contract/cashier';

/** For tests: a cashier who isn't at work. */
export const ana: CashierRecord = {
  id: 1,
  number: '1',
  name: 'Ana',
  note: '',
  disabled: false,
  has_password: true,
  has_short_password: false,
  at_work: null,
};
