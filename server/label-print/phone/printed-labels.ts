import type { Database } from 'better-sqlite3';
import type { ImmediateLabelReport, PrintedOnPhoneReply } from '../../../contract/label-print';
import type { Instant } from '../../../contract/values';
import { invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';

/**
 * A product needn't wait for its label any longer once a phone has put it out. The phone says that it takes care of the label
 * of a save, and that the label has come out: in either order, and perhaps a day later. What was changed since goes on waiting.
 */
interface PhoneLabel {
  gid: number;
  /** The product's, as the label shows it. */
  version: Instant;
}

/** The phone takes care of it, whatever has become of it by now. */
export function takeOnLabel(db: Database, fields: Fields): PrintedOnPhoneReply {
  fields.oneOf('target', ['computer']);
  const reply = {
    barcode: fields.text('barcode'),
    gid: fields.whole('gid'),
    expected_version: fields.text('expected_version'),
    save_request_id: fields.text('save_request_id', { max: 200 }),
  };
  const label = { gid: reply.gid, version: versionOf(reply.expected_version) };
  note(db, label, { printed: '', takenOn: label.version });
  return { ...reply, result: isWaiting(db, label) ? 'when_printed' : 'removed' };
}

export function notePrinted(db: Database, label: PhoneLabel): void {
  note(db, label, { printed: label.version, takenOn: '' });
}

/** Of a label that the phone drew while its product was being saved; it shows a version only once that is stored. */
export function keepImmediateReport(db: Database, fields: Fields): void {
  const printed: ImmediateLabelReport['status'] = 'SUBMITTED_TO_OS';
  const stored: ImmediateLabelReport['save_state'] = 'confirmed';
  if (fields.text('status') !== printed || fields.text('save_state') !== stored) return;
  notePrinted(db, { gid: fields.whole('gid'), version: versionOf(fields.text('saved_version')) });
}

function versionOf(text: string): Instant {
  const at = Date.parse(text);
  if (Number.isNaN(at)) throw invalidInput('商品版本不正确。');
  return new Date(at).toISOString();
}

function note(
  db: Database,
  { gid, version }: PhoneLabel,
  { printed, takenOn }: Readonly<Record<'printed' | 'takenOn', Instant | ''>>,
): void {
  db.transaction(() => {
    // A version that never was here, or was before a backup was restored, says nothing of the product that waits now.
    if (!db.prepare('SELECT 1 FROM products WHERE gid = ? AND updated_at >= ?').get(gid, version)) return;
    const before = settledVersion(db, gid);
    db.prepare(
      `INSERT INTO phone_labels (gid, printed_version, taken_on_version) VALUES (?, ?, ?) ON CONFLICT (gid) DO UPDATE
       SET printed_version = max(printed_version, excluded.printed_version),
         taken_on_version = max(taken_on_version, excluded.taken_on_version)`,
    ).run(gid, printed, takenOn);
    const settled = settledVersion(db, gid);
    // Only once: net contents change without a new version, and what is told again mustn't take that label away.
    if (settled > before) db.prepare('DELETE FROM waiting_labels WHERE gid = ? AND version <= ?').run(gid, settled);
  }).immediate();
}

const settledVersion = (db: Database, gid: number): string =>
  db
    .prepare<[number], string>('SELECT min(printed_version, taken_on_version) FROM phone_labels WHERE gid = ?')
    .pluck()
    .get(gid) ?? '';

const isWaiting = (db: Database, { gid, version }: PhoneLabel): boolean =>
  db.prepare<[number, Instant]>('SELECT 1 FROM waiting_labels WHERE gid = ? AND version <= ?').get(gid, version) !==
  undefined;
