/*
 * Keeps the payment accounts of a store: a row for each, with the profile as JSON and the access
 * token sealed. Connecting checks the form and the token, then merges the profile into what is
 * stored, so that an edit leaves alone what the form doesn't carry. The key for notices lives
 * inside the stored profile; it is made with the account, leaves as the end of the notification
 * address, and leads an incoming notice back to its account.
 */
import { randomBytes } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { MPAccount, MPAccountProfile, MPAccountRequest } from '../../../contract/payment-notices';
import type { Id } from '../../../contract/values';
import { sealSecret } from '../../database/sealed-secret';
import { invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import type { Shop } from '../../shop';

interface StoredProfile extends MPAccountProfile {
  /** Only the owner and the provider know it, and whoever has it can only make us ask the provider again. */
  notice_key: string;
}

/**
 * The sealed token is left out of the row, so no reader here gets hold of it.
 */
interface AccountRow {
  merchant_id: Id;
  name: string;
  profile: string;
}

const profileOf = ({ profile }: AccountRow): StoredProfile => JSON.parse(profile);

const accountRows = (db: Database): AccountRow[] =>
  db.prepare<[], AccountRow>('SELECT merchant_id, name, profile FROM payment_accounts ORDER BY merchant_id').all();

/** `noticesUrl` is where the provider sends its notices, and the account's key follows; null keeps both back. */
export const storedAccounts = (db: Database, noticesUrl: string | null): MPAccount[] =>
  accountRows(db).map((row) => {
    // The key is taken out first, so that the profile handed on doesn't contain it.
    const { notice_key, ...profile } = profileOf(row);
    // Joined without a separator, so noticesUrl must already end with whatever belongs before the
    // key.
    const notification_url = noticesUrl === null ? '' : noticesUrl + notice_key;
    return { id: row.merchant_id, name: row.name, notification_url, profile };
  });

export const hasAccounts = (db: Database): boolean => accountRows(db).length > 0;

/**
 * The key sits inside the JSON, so the profiles are parsed one after another until one matches; an
 * unknown key gives undefined.
 */
export const accountOfNoticeKey = (db: Database, key: string): Id | undefined =>
  accountRows(db).find((row) => profileOf(row).notice_key === key)?.merchant_id;

/**
 * The start for a new account, and what a first form is compared with.
 */
const unknownProfile: MPAccountProfile = {
  display_name: '',
  official_name: '',
  alias: '',
  cvu: '',
  avatar_data: '',
  avatar_url: '',
  sources: { alias: 'manual', cvu: 'manual' },
};

/**
 * A token that is null or left out means that the stored one stays.
 */
interface NewAccount {
  id: Id;
  name: string;
  profile: Partial<MPAccountProfile>;
  sealedToken?: string | null;
}

/** Of an account that is there already, only what is given changes. */
export function saveAccount(db: Database, { id, name, profile, sealedToken = null }: NewAccount): void {
  const former = accountRows(db).find(({ merchant_id }) => merchant_id === id);
  // A known account keeps its key, or the address already given to the provider would stop leading
  // here. A new one gets 24 random bytes, which make 32 characters.
  const known = former ? profileOf(former) : { ...unknownProfile, notice_key: randomBytes(24).toString('base64url') };
  // The merge is shallow: a given sources object replaces the stored one whole, so it must name
  // both alias and cvu. The coalesce keeps the old token when none is given.
  db.prepare(
    `INSERT INTO payment_accounts (merchant_id, name, profile, sealed_token) VALUES (?, ?, ?, ?)
     ON CONFLICT (merchant_id) DO UPDATE SET name = excluded.name, profile = excluded.profile,
       sealed_token = coalesce(excluded.sealed_token, sealed_token)`,
  ).run(id, name, JSON.stringify({ ...known, ...profile }), sealedToken);
}

/** What the provider says of an access token. */
type TokenCheck = (token: string) => boolean;

/** The token is sealed before it is written, and nothing gives it out again. */
export function connectAccount(
  shop: Shop,
  resourceId: Id,
  fields: Fields<keyof MPAccountRequest>,
  isValid: TokenCheck,
): { id: Id; isNew: boolean } {
  const db = shop.stores.of(resourceId);
  const id = fields.text('merchant_id', { max: 30, pattern: /^\d+$/, message: '请输入收款账户编号，只含数字。' });
  const name = fields.text('name', { max: 80, message: '请输入账户名称。' });
  const former = accountRows(db).find(({ merchant_id }) => merchant_id === id);
  // An empty field counts as no new token, so a profile can be edited without typing the token
  // again.
  const typed = fields.values.access_token ? fields.secret('access_token').trim() : undefined;
  if (typed === undefined && !former) throw invalidInput('第一次连接时请输入访问令牌。', 'access_token');
  // Checked before anything is written, so a refused token leaves the account as it was.
  if (typed !== undefined && !isValid(typed))
    throw invalidInput('收款平台不接受这个访问令牌，请重新复制后再试。', 'access_token');
  // Sealing uses the shop's own database and ties the token to this resource and account id, while
  // the row goes into the resource's store.
  saveAccount(db, {
    id,
    name,
    profile: readProfile(fields, former && profileOf(former)),
    sealedToken:
      typed === undefined ? null : sealSecret(shop.db, { resourceId, account: `payment account ${id}` }, typed),
  });
  return { id, isNew: !former };
}

/**
 * The official name and the avatar are not returned, so saving keeps their stored values. An alias
 * or CVU that comes back unchanged keeps its source; a changed or emptied one becomes manual.
 */
function readProfile(
  fields: Fields<keyof MPAccountRequest>,
  former: MPAccountProfile = unknownProfile,
): Partial<MPAccountProfile> {
  const alias = fields.optionalText('alias', { max: 80 }) ?? '';
  const cvu = fields.optionalText('cvu', { pattern: /^\d{22}$/, message: 'CVU 是 22 位数字。' }) ?? '';
  return {
    display_name: fields.optionalText('display_name', { max: 80 }) ?? '',
    alias,
    cvu,
    sources: {
      alias: alias === former.alias ? former.sources.alias : 'manual',
      cvu: cvu === former.cvu ? former.sources.cvu : 'manual',
    },
  };
}
