import type { IvaRates } from '../../contract/cashier';

/** Numbered as on Argentine invoices. */
export const ivaRates: IvaRates['items'] = [
  { code: '5', name: '一般税率', percent: 21, disabled: false },
  { code: '4', name: '减半税率', percent: 10.5, disabled: false },
  { code: '6', name: '服务税率', percent: 27, disabled: false },
  { code: '3', name: '免税', percent: 0, disabled: false },
  { code: '8', name: '优惠税率', percent: 5, disabled: true },
  { code: '9', name: '最低税率', percent: 2.5, disabled: true },
];
