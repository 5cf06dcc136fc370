/*
 * Puts the demonstration's payment accounts and their terminals into a store's database, and gives
 * out the ids and tills that demonstration payments are booked on. Payments and terminals take
 * their numbers from the same place, so a payment's till is found among the saved terminals. The
 * neighbour's id brings the neighbour's single account; any other id brings the main shop with its
 * wholesale account.
 */
import type { Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';
import { saveAccount } from '../records/accounts';
import { portraits } from './payers';
import type { Till } from './payments';

export const mainAccount: Id = '482039115';
const wholesaleAccount: Id = '731500264';
/** Of the other shop's owner. */
export const neighbourAccount: Id = '615208347';
export const wholesaleTill: Till = { merchant_id: wholesaleAccount, store_id: '70315002', pos_id: '703150021' };

const stores: Readonly<Record<Id, string>> = { [mainAccount]: '70482001', [neighbourAccount]: '70311501' };

/** Of other accounts nobody has told the provider which terminals they have. */
export function tillOf(merchant_id: Id, register: string): Till {
  // For register 2 of the main account this gives store 70482001 and till 704820012. An account
  // without an entry gets an empty store, and then the till stays empty too instead of becoming a
  // bare register number.
  const store_id = stores[merchant_id] ?? '';
  return { merchant_id, store_id, pos_id: store_id && `${store_id}${register}` };
}

const sources = { alias: 'provider', cvu: 'provider' } as const;

interface Terminal extends Till {
  store: string;
  name: string;
}

function addTerminals(db: Database, terminals: readonly Terminal[]): void {
  // A terminal whose key is already there is replaced, so adding the same ones again doesn't fail.
  const add = db.prepare('INSERT OR REPLACE INTO payment_terminals VALUES (?, ?, ?, ?, ?)');
  for (const { merchant_id, store_id, store, pos_id, name } of terminals)
    add.run(merchant_id, store_id, store, pos_id, name);
}

const registers = (account: Id, store: string): Terminal[] =>
  ['1', '2', '3'].map((register) => ({ ...tillOf(account, register), store, name: `${register} 号收银台` }));

export function addDemoAccounts(db: Database, account: Id): void {
  if (account === neighbourAccount) addNeighbour(db);
  else addMainShop(db);
}

function addNeighbour(db: Database): void {
  saveAccount(db, {
    id: neighbourAccount,
    name: '鸿运杂货',
    profile: {
      display_name: '鸿运杂货 Avellaneda',
      official_name: 'HUANG HONGYUN',
      alias: 'hongyun.almacen',
      cvu: '0000046206152083470035',
      avatar_data: portraits[2],
      sources,
    },
  });
  addTerminals(db, registers(neighbourAccount, '鸿运杂货 Avellaneda 3115'));
}

function addMainShop(db: Database): void {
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
  // The wholesale till is written out because its account has no entry among the stores: tillOf
  // would leave its numbers empty.
  addTerminals(db, [
    ...registers(mainAccount, '永兴超市 Rivadavia 4820'),
    { ...wholesaleTill, store: '批发部 Carabobo 315', name: '批发部收银台' },
  ]);
}
