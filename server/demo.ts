/*
 * Prepares the demonstration at a start: accounts that share one password, two shops, grants, and
 * sample data for team, calendar, payroll and reports. Accounts and passwords are seen to each
 * time, while shops and samples are added only to a database without any resource. That part runs
 * in one transaction; afterwards the demonstration shop's own store is opened for its labels and
 * its cashiers' password. The functions at the top decide by a shop's id how much made-up data it
 * gets, and everything else about that shop follows from the count.
 */
import type { Database } from 'better-sqlite3';
import type { Id } from '../contract/values';
import { formerAccount } from './account/former-ids';
import { addDemoCalendar } from './calendar/demonstration';
import { newVerifier } from './cashier/verifiers';
import { type Account, addAccount, findAccountByName, type NewAccount } from './core/accounts';
import { fingerprint, hashPassword } from './core/passwords';
import { addResource } from './database/new-resource';
import { type GrantRights, grantRights } from './database/rights';
import { mainAccount, neighbourAccount } from './payment-notices/demonstration/accounts';
import { addDemoPayroll } from './payroll/demonstration';
import { addDemoAdjustment } from './payroll/salary-demonstration';
import { addDemoReports } from './product-risk/demonstration';
import { saveContacts } from './purchase/sharing/contacts';
import { tellsOfDamage } from './requests/errors';
import { addDemoLabels } from './scale-labels/demonstration';
import type { Shop } from './shop';
import { demoCashiers } from './store/demo/fill-sales';
import { legacyResource } from './store/suppliers/source';
import { addDemoTeam, setDemoPasswords } from './team/demonstration';

/** The demonstration shop's database, and another owner's. */
export const demoResource: Id = 'yongxing-rivadavia-4820';
const otherResource: Id = 'hongyun-avellaneda-3115';

/**
 * With 2000 products asked for, the demonstration shop gets 2000 and the other two get 600; with
 * 400 asked for, all three get 400. An unknown id gives 0, which the functions below take as a
 * shop without made-up data.
 */
export function demoProductCount(resourceId: Id, products: number): number {
  if (resourceId === demoResource) return products;
  return resourceId === otherResource || resourceId === legacyResource ? Math.min(products, 600) : 0;
}

/** Where what its tills take arrives; undefined for a shop that begins empty. */
export function demoPaymentAccount(resourceId: Id, products: number): Id | undefined {
  // Zero products asked for ends here too, even for the demonstration shop.
  if (demoProductCount(resourceId, products) === 0) return undefined;
  return resourceId === otherResource ? neighbourAccount : mainAccount;
}

/** Its data are made up, and can be made up again. */
export const isDemonstration = (resourceId: Id): boolean => demoProductCount(resourceId, 1) > 0;

/**
 * The hash is left out of the type because it is known only once the password has been hashed at
 * the start.
 */
const people: (Omit<NewAccount, 'password_hash'> & { display_name: string })[] = [
  { username: 'demo', display_name: '陈永兴', role: 'owner' },
  { username: 'LINMEI', display_name: '林梅', role: 'member' },
  { username: 'CARLOS', display_name: 'Carlos Benítez', role: 'member' },
  { username: 'NUEVA', display_name: '周晓岚', role: 'owner' },
  { username: 'HONGYUN', display_name: '黄鸿运', role: 'owner' },
  { username: 'SOPORTE', display_name: '系统维护', role: 'owner', developer_access: true },
];

/** Accounts for every kind of user and the shop's cashiers, all with the same password, which each start sets anew. */
export async function prepareDemoShop(shop: Shop, password: string): Promise<void> {
  // Hashed before the transaction begins, since a better-sqlite3 transaction is synchronous and
  // cannot wait for a promise.
  const password_hash = await hashPassword(password);
  const { db } = shop;
  // An error anywhere inside undoes the whole filling. The next start then finds no resource again
  // and begins anew, not with half a shop.
  db.transaction(() => {
    const accounts = new Map(
      people.map((person) => {
        // An account that exists keeps its id and everything else, and only its password hash is
        // replaced.
        const known = findAccountByName(db, person.username);
        if (known) db.prepare('UPDATE accounts SET password_hash = ? WHERE id = ?').run(password_hash, known.id);
        return [
          person.username,
          known ??
            addAccount(db, { ...person, password_hash, former: formerAccount(shop, person.username) }, shop.now()),
        ] as const;
      }),
    );
    // Returning commits the new hashes above. One resource of any kind is enough to stop here, so
    // a sample added further down does not reach a database that was filled before.
    if (db.prepare('SELECT 1 FROM resources').get()) return;
    const account = (username: string): Account => {
      const found = accounts.get(username);
      if (!found) throw new Error(`There is no demonstration account ${username}.`);
      return found;
    };
    addResource(shop, account('demo'), {
      id: demoResource,
      shop_name: '永兴超市 Av. Rivadavia 4820',
      database_name: 'YONGXING_POS',
      computer_name: 'CAJA-CENTRAL',
    });
    addResource(shop, account('HONGYUN'), {
      id: otherResource,
      shop_name: '鸿运杂货 Av. Avellaneda 3115',
      database_name: 'HONGYUN_POS',
      computer_name: 'PC-HONGYUN',
    });
    db.prepare('UPDATE resources SET elsewhere = 1 WHERE id = ?').run(otherResource);
    // The manager is granted every right that is asked about, the employee only the two for
    // reading.
    addStaffGrant(shop, account('LINMEI'), 'manager', () => true);
    addStaffGrant(shop, account('CARLOS'), 'employee', (right) => right === 'lan_read' || right === 'remote_read');
    // He waits for an answer.
    saveContacts(db, account('HONGYUN').id, new Map([[account('demo').id, { views: true, shares: true }]]));
    addDemoTeam(db, demoResource, shop.now());
    addDemoCalendar(db, account('demo').id, shop.now());
    addDemoPayroll(db, account('demo').id, shop.now());
    addDemoAdjustment(db, account('demo').id, shop.now());
    addDemoReports(db, [account('HONGYUN').id, account('NUEVA').id], shop.now());
    shop.host.serve(demoResource);
  })();
  // Outside the transaction's function, so it runs at each start, also when the filling was
  // skipped.
  setDemoPasswords(db, password_hash);
  // Filled before the first visitor comes. Whom the owner has added since keeps her own password.
  const store = openStore(shop);
  // The accounts are ready by now; only the labels and the cashiers' password are left undone.
  if (!store) return;
  addDemoLabels(store, shop.now());
  // The demonstration's cashiers are taken to have the ids from 1 up to their number. With three
  // of them, a cashier with id 4 would be left alone.
  store
    .prepare('UPDATE cashiers SET password_hash = ?, offline_verifier = ?, has_short_password = 0 WHERE id <= ?')
    .run(password_hash, await newVerifier(password), demoCashiers.length);
}

/** Nothing while a copy has to take its place. */
function openStore({ stores }: Shop): Database | undefined {
  try {
    return stores.of(demoResource);
  } catch (error) {
    // Only damage counts as a missing store. Any other error goes on to the caller and ends the
    // preparation.
    if (tellsOfDamage(error)) return undefined;
    throw error;
  }
}

function addStaffGrant(
  shop: Shop,
  account: Account,
  staffRole: 'manager' | 'employee',
  choice: (right: keyof GrantRights) => boolean,
): void {
  // The grant's id comes from the user number alone, which is enough because each account is given
  // one grant here, during the first filling.
  shop.db
    .prepare(
      `INSERT INTO grants (id, resource_id, account_id, status, staff_role, rights, device_id, device_name, device_model,
         any_device, created_at)
       VALUES (?, ?, ?, 'active', ?, ?, ?, ?, ?, 1, ?)`,
    )
    .run(
      `grant-${account.user_number}`,
      demoResource,
      account.id,
      staffRole,
      JSON.stringify(grantRights(choice)),
      fingerprint(account.id),
      staffRole === 'manager' ? '店长手机' : '理货手持机',
      staffRole === 'manager' ? 'Moto G54' : 'SUNMI L2s',
      shop.now(),
    );
}
