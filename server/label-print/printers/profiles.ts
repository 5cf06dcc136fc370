import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { PrinterProfile, ProfileDraft } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { conflict } from '../../requests/errors';
import { canonicalJson } from '../../requests/idempotency';

/** Printers with their paper, shared by all who print in the store. */
export const printerProfiles = (db: Database): PrinterProfile[] =>
  db.prepare<[], string>('SELECT profile FROM printer_profiles ORDER BY rowid').pluck().all().map(profileOf);

/** As a preview has shown it, or a refusal: others may have changed the paper or the template meanwhile. */
export function requireProfile(db: Database, id: Id, version: string): PrinterProfile {
  const profile = findProfile(db, id);
  if (profile?.version !== version)
    throw conflict('打印机或模板刚在别处改过，还没有打印。请重新预览。', 'PROFILE_CHANGED');
  if (!profile.can_print) throw conflict(profile.blocked_reason, 'PRINTER_BLOCKED');
  return profile;
}

/** What is stored already is answered again: an answer may have been lost. */
export function saveProfile(db: Database, draft: ProfileDraft, expected: string | null): PrinterProfile {
  const present = findProfile(db, draft.id);
  const saved = profileOf(JSON.stringify(draft));
  if (present?.version === saved.version) return saved;
  if ((present?.version ?? null) !== expected)
    throw conflict('打印设置已在别处更改，请重新读取后再试。', 'PROFILE_CHANGED');
  db.prepare(
    `INSERT INTO printer_profiles (id, profile) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET profile = excluded.profile`,
  ).run(draft.id, JSON.stringify(draft));
  return saved;
}

function findProfile(db: Database, id: Id): PrinterProfile | undefined {
  const text = db.prepare<[Id], string>('SELECT profile FROM printer_profiles WHERE id = ?').pluck().get(id);
  return text === undefined ? undefined : profileOf(text);
}

function profileOf(text: string): PrinterProfile {
  const draft: ProfileDraft = JSON.parse(text);
  const blocked_reason = whyBlocked(draft);
  return { ...draft, version: versionOf(draft), can_print: blocked_reason === '', blocked_reason };
}

/** The same settings are the same version, whoever saved them. */
const versionOf = (draft: ProfileDraft): string =>
  createHash('sha256').update(canonicalJson(draft)).digest('hex').slice(0, 32);

/** Whether the printer is there now, only printing can tell. */
function whyBlocked({ target_kind, protocol, queue_name }: ProfileDraft): string {
  if (target_kind === 'ANDROID_BLUETOOTH') return '这里还不能使用手机连接的打印机，请选择电脑上的打印机。';
  return protocol === 'WINDOWS_GDI' && queue_name ? '' : '请先选择电脑上的打印机。';
}
