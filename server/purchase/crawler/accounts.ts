/*
 * Reads and writes one shop's wholesaler logins and its contact details. Both stand in the shop's
 * own store; a password is sealed before it is written there, with the server's database handed to
 * the sealing functions. Whether a password exists is decided by opening it, so the answers of
 * credential and the check in save both go through password. After a write the answer is read back
 * from the store.
 */
import type { Database } from 'better-sqlite3';
import {
  type AccountSupplier,
  type CrawlerContact,
  type CrawlerContactWrite,
  type CrawlerCredential,
  identifierNames,
  type ShopAccounts,
} from '../../../contract/crawlers';
import type { Id } from '../../../contract/values';
import { openSecret, sealSecret } from '../../database/sealed-secret';
import { invalidInput, notFound } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import type { Shop } from '../../shop';

interface AccountRow {
  identifier: string;
  sealed_password: string | null;
}

/** One shop's accounts at the wholesalers. */
export class WholesalerAccounts {
  private readonly accounts: Database;
  private readonly store: Database;

  constructor(
    { db, stores }: Pick<Shop, 'db' | 'stores'>,
    private readonly resourceId: Id,
  ) {
    this.accounts = db;
    this.store = stores.of(resourceId);
  }

  credential(supplier: AccountSupplier): CrawlerCredential {
    const { identifier = '' } = this.row(supplier) ?? {};
    // True only if the sealed text opens. A row copied from another supplier has a sealed text,
    // yet counts as without a password.
    const has_password = this.password(supplier) !== undefined;
    return { configured: identifier !== '' && has_password, identifier, has_password };
  }

  all(): ShopAccounts {
    const suppliers = Object.keys(identifierNames).filter(isAccountSupplier);
    const credentials = suppliers.map((supplier) => [supplier, this.credential(supplier)]);
    return { crawler_credentials: Object.fromEntries(credentials), crawler_contact: this.contact() };
  }

  /** For the login at the wholesaler, and for its owner once he has shown who he is. */
  password(supplier: AccountSupplier): string | undefined {
    const sealed = this.row(supplier)?.sealed_password;
    // The shop and supplier given here must be the same pair that save sealed with, or the text
    // does not open.
    return sealed ? openSecret(this.accounts, { resourceId: this.resourceId, account: supplier }, sealed) : undefined;
  }

  /** Without a password the stored one stays. */
  save(supplier: AccountSupplier, fields: Fields): CrawlerCredential {
    // The field's name depends on the supplier: vital sends email, nini sends username.
    const identifier = fields.text(identifierNames[supplier], { max: 200, message: '请输入登录账号。' });
    const typed = fields.values.password ? fields.secret('password') : undefined;
    // A stored password that no longer opens counts as none, so it has to be typed again before
    // anything is written.
    if (typed === undefined && this.password(supplier) === undefined)
      throw invalidInput('第一次保存时请输入登录密码。', 'password');
    // Null stands for "not typed": the coalesce below then keeps the sealed text that is already
    // in the row.
    const sealed =
      typed === undefined ? null : sealSecret(this.accounts, { resourceId: this.resourceId, account: supplier }, typed);
    this.store
      .prepare(
        `INSERT INTO wholesaler_accounts (supplier, identifier, sealed_password) VALUES (?, ?, ?)
         ON CONFLICT (supplier) DO UPDATE SET identifier = excluded.identifier,
           sealed_password = coalesce(excluded.sealed_password, sealed_password)`,
      )
      .run(supplier, identifier, sealed);
    return this.credential(supplier);
  }

  contact(): CrawlerContact {
    const value = this.store.prepare<[string], string>('SELECT value FROM store_settings WHERE name = ?').pluck();
    // Without a row the text 'null' is parsed, which ends as undefined and gives four empty parts
    // with configured false.
    const known: CrawlerContactWrite | undefined = JSON.parse(value.get(contactSetting) ?? 'null') ?? undefined;
    return { configured: known !== undefined, ...(known ?? { name: '', tax_id: '', phone: '', email: '' }) };
  }

  /** What is left empty stays as it was. */
  saveContact(fields: Fields): CrawlerContact {
    // The flag is worked out on reading, so it is taken off here and not stored with the contact.
    const { configured: _, ...known } = this.contact();
    const read = (part: keyof CrawlerContactWrite, word: string): string => {
      const text = fields.optionalText(part, { max: 200 }) ?? known[part];
      if (!text) throw invalidInput(`请填写${word}。`, part);
      return text;
    };
    // The parts are read in this order and the first one lacking is reported. Nothing is written
    // before all four are there.
    const contact: CrawlerContactWrite = {
      name: read('name', '姓名'),
      tax_id: read('tax_id', ' CUIT 或 DNI'),
      phone: read('phone', '电话'),
      email: read('email', '邮箱'),
    };
    this.store
      .prepare('INSERT OR REPLACE INTO store_settings (name, value) VALUES (?, ?)')
      .run(contactSetting, JSON.stringify(contact));
    return this.contact();
  }

  private row(supplier: AccountSupplier): AccountRow | undefined {
    return this.store
      .prepare<[string], AccountRow>('SELECT identifier, sealed_password FROM wholesaler_accounts WHERE supplier = ?')
      .get(supplier);
  }
}

const contactSetting = 'wholesaler_contact';

/**
 * Keys come from the address of a request. With hasOwn, inherited names such as "toString" are not
 * taken for suppliers.
 */
const isAccountSupplier = (key: string): key is AccountSupplier => Object.hasOwn(identifierNames, key);

export function requireAccountSupplier(key: string): AccountSupplier {
  if (!isAccountSupplier(key)) throw notFound('这个网站不需要登录账号。');
  return key;
}
