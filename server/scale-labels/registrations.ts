import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { ScaleRegistered } from '../../contract/scale-labels';
import type { Cents, Id } from '../../contract/values';
import { conflict, notFound } from '../requests/errors';
import type { Fields } from '../requests/input';
import { addEvent } from '../store/scale-labels/events';
import { type ReadLabel, requireLabel } from '../store/scale-labels/label-rule';
import { type ScaleSettings, settingsForLabel } from '../store/scale-labels/settings';
import { settleEarlierSale } from '../store/scale-labels/settling';
import { dayMs } from '../store/store-time';
import { requireSettings, type ScaleAccess } from './access';
import { voidLabel } from './corrections';

/** Nobody buys meat that was packed earlier. */
const freshMs = 7 * dayMs;
/** For so long whoever has filmed a tray may say that it was a mistake. Later, one that is missing could be hidden by it. */
const undoMs = 15 * 60_000;

interface Session {
  id: Id;
  account_id: Id;
  opened_at: number;
}

export function openSession(db: Database, accountId: Id, now: number, id: Id = randomUUID()): Session {
  db.prepare('INSERT INTO scale_sessions (id, account_id, opened_at) VALUES (?, ?, ?)').run(id, accountId, now);
  return { id, account_id: accountId, opened_at: now };
}

const findSession = (db: Database, id: Id): Session | undefined =>
  db.prepare<[Id], Session>('SELECT * FROM scale_sessions WHERE id = ?').get(id);

function requireOwnSession({ db, accountId }: ScaleAccess, id: Id): Session {
  const session = findSession(db, id);
  if (session?.account_id !== accountId) throw notFound('没有找到这次扫描。');
  return session;
}

export function closeSession(access: ScaleAccess, id: Id, now: number): void {
  requireOwnSession(access, id);
  access.db.prepare('UPDATE scale_sessions SET closed_at = ? WHERE id = ?').run(now, id);
}

interface RegisteredRow {
  number: number;
  barcode: string;
  product_name: string;
  amount_minor: Cents;
  created_at: number;
}

/** Takes a tray into account, once however often its label is sent. */
export function register(access: ScaleAccess, fields: Fields, now: number): ScaleRegistered {
  const { db } = access;
  const present = requireSettings(access);
  const sessionId = fields.text('session_id', { max: 100 });
  const requestId = fields.text('request_id', { max: 100 });
  const barcode = fields.text('barcode', { max: 100 });
  const take = db.transaction((): RegisteredRow => {
    const known = findRegistered(db, requestId);
    if (known?.barcode === barcode) return known;
    if (known) throw conflict('同一次登记的条码有变化，没有重复登记。', 'REQUEST_CHANGED');
    const session = sessionFor(access, sessionId, now);
    const settings = settingsForLabel(present, barcode, session.opened_at);
    return addLabel(db, settings, { label: requireLabel(settings.rule, barcode), requestId, session }, now);
  });
  const { number, product_name, amount_minor, created_at } = take.immediate();
  return {
    label: { id: String(number), product_name, amount_minor, created_at: new Date(created_at).toISOString() },
  };
}

const findRegistered = (db: Database, requestId: string): RegisteredRow | undefined =>
  db.prepare<[string], RegisteredRow>('SELECT * FROM scale_labels WHERE request_id = ?').get(requestId);

/**
 * Labels may wait on a phone for days. Theirs may have been closed meanwhile, or be missing since a backup was restored:
 * they are taken all the same, as their trays are on the shelf.
 */
function sessionFor({ db, accountId }: ScaleAccess, id: Id, now: number): Session {
  const session = findSession(db, id) ?? openSession(db, accountId, now, id);
  if (session.account_id !== accountId) throw conflict('这次扫描属于另一个账号，请重新开始扫描。', 'OTHER_SESSION');
  return session;
}

interface NewLabel {
  label: ReadLabel;
  requestId: string;
  session: Session;
}

/** Within a transaction. */
export function addLabel(
  db: Database,
  settings: ScaleSettings,
  { label, requestId, session }: NewLabel,
  now: number,
): RegisteredRow {
  const { barcode, product_code, amount_minor } = label;
  const product_name = productName(db, label);
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO scale_labels (session_id, request_id, barcode, product_code, product_name, amount_minor, rule_version,
         created_at, due_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      session.id,
      requestId,
      barcode,
      product_code,
      product_name,
      amount_minor,
      settings.rule_version,
      now,
      now + freshMs,
    );
  const number = Number(lastInsertRowid);
  addEvent(db, number, { type: 'registered', at: now });
  settleEarlierSale(db, settings, { number, barcode, filmedSince: session.opened_at }, now);
  return { number, barcode, product_name, amount_minor, created_at: now };
}

/** As the till finds it: under the whole code, else under its first seven digits. Empty for what the shop doesn't have. */
export function productName(db: Database, { barcode, product_code }: ReadLabel): string {
  const find = db.prepare<[string], string>('SELECT name FROM products WHERE barcode = ?').pluck();
  return find.get(barcode) ?? find.get(product_code) ?? find.get(barcode.slice(0, 7)) ?? '';
}

/** The tray was filmed by mistake. Its label stays in the records, as a void one. */
export function undoRegistration(access: ScaleAccess, sessionId: Id, fields: Fields, now: number): void {
  requireOwnSession(access, sessionId);
  const number = fields.whole('label_id', { min: 1 });
  const registeredAt = access.db
    .prepare<[number, Id], number>('SELECT created_at FROM scale_labels WHERE number = ? AND session_id = ?')
    .pluck()
    .get(number, sessionId);
  if (registeredAt === undefined) throw notFound('这次扫描里没有这张标签。');
  if (now - registeredAt > undoMs && !access.rights.includes('void'))
    throw conflict('登记已经超过 15 分钟，不能再撤销。请让有作废权限的人处理。', 'SCALE_RIGHT_REQUIRED');
  voidLabel(access.db, number, { reason: 'other', note: '扫描时撤销' }, now);
}
