import type { Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';
import { saveAccount } from '../records/accounts';
import { portraits } from './payers';
import type { Till } from './payments';

export const mainAccount: Id = '482039115';
const wholesaleAccount: Id = '731500264';
const mainStore = '70482001';
export const wholesaleTill: Till = { merchant_id: wholesaleAccount, store_id: '70315002', pos_id: '703150021' };

/** Of other accounts nobody has told the provider which terminals they have. */
export const tillOf = (merchant_id: Id, register: string): Till =>
  merchant_id === mainAccount
    ? { merchant_id, store_id: mainStore, pos_id: `${mainStore}${register}` }
    : { merchant_id, store_id: '', pos_id: '' };

const sources = { alias: 'provider', cvu: 'provider' } as const;

export function addDemoAccounts(db: Database): void {
  saveAccount(db, {
    id: mainAccount,
    name: '永兴超市',
    profile: {
      display_name: '永兴超市 Rivadavia',
      official_name: 'CHEN YONGXING',
      alias: 'yongxing.super.mp',
      cvu: '0000046204820391150018',
      avatar_data: portraits[0],
      sources,
    },
  });
  saveAccount(db, {
    id: wholesaleAccount,
    name: '永兴批发部',
    profile: {
      display_name: '永兴批发部 Carabobo',
      official_name: 'YONGXING MAYORISTA S.R.L.',
      alias: 'yongxing.mayorista',
      cvu: '0000046207315002640027',
      sources,
    },
  });
  const add = db.prepare('INSERT OR REPLACE INTO payment_terminals VALUES (?, ?, ?, ?, ?)');
  for (const register of ['1', '2', '3'])
    add.run(mainAccount, mainStore, '永兴超市 Rivadavia 4820', `${mainStore}${register}`, `${register} 号收银台`);
  const { merchant_id, store_id, pos_id } = wholesaleTill;
  add.run(merchant_id, store_id, '批发部 Carabobo 315', pos_id, '批发部收银台');
}
