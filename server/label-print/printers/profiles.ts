import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { PrinterProfile, ProfileDraft } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { conflict } from '../../requests/errors';
import { canonicalJson } from '../../requests/idempotency';

/** Where printers are asked for: a phone's printer prints from that phone alone. */
interface Asker {
  readonly db: Database;
  readonly deviceId: Id | null;
}

/** Printers with their paper, shared by all who print in the store. */
export const printerProfiles = ({ db, deviceId }: Asker): PrinterProfile[] =>
  db
    .prepare<[], string>('SELECT profile FROM printer_profiles ORDER BY rowid')
    .pluck()
    .all()
    .map((text) => profileOf(text, deviceId));

/** As a preview has shown it, or a refusal: others may have changed the paper or the template meanwhile. */
export function requireProfile(asker: Asker, id: Id, version: string): PrinterProfile {
  const profile = findProfile(asker, id);
  if (profile?.version !== version)
    throw conflict('打印机或模板刚在别处改过，还没有打印。请重新预览。', 'PROFILE_CHANGED');
  if (!profile.can_print) throw conflict(profile.blocked_reason, 'PRINTER_BLOCKED');
  return profile;
}

/** What is stored already is answered again: an answer may have been lost. */
export function saveProfile(asker: Asker, draft: ProfileDraft, expected: string | null): PrinterProfile {
  const { db, deviceId } = asker;
  const present = findProfile(asker, draft.id);
  const saved = profileOf(JSON.stringify(draft), deviceId);
  if (present?.version === saved.version) return saved;
  if ((present?.version ?? null) !== expected)
    throw conflict('打印设置已在别处更改，请重新读取后再试。', 'PROFILE_CHANGED');
  db.prepare(
    `INSERT INTO printer_profiles (id, profile) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET profile = excluded.profile`,
  ).run(draft.id, JSON.stringify(draft));
  return saved;
}

function findProfile({ db, deviceId }: Asker, id: Id): PrinterProfile | undefined {
  const text = db.prepare<[Id], string>('SELECT profile FROM printer_profiles WHERE id = ?').pluck().get(id);
  return text === undefined ? undefined : profileOf(text, deviceId);
}

function profileOf(text: string, deviceId: Id | null): PrinterProfile {
  const draft: ProfileDraft = JSON.parse(text);
  const blocked_reason = whyBlocked(draft, deviceId);
  return { ...draft, version: versionOf(draft), can_print: blocked_reason === '', blocked_reason };
}

/** The same settings are the same version, whoever saved them. */
const versionOf = (draft: ProfileDraft): string =>
  createHash('sha256').update(canonicalJson(draft)).digest('hex').slice(0, 32);

/** Whether the printer is there now, only printing can tell. */
function whyBlocked(draft: ProfileDraft, deviceId: Id | null): string {
  if (draft.target_kind === 'ANDROID_BLUETOOTH') return whyPhoneCannot(draft, deviceId);
  return draft.protocol === 'WINDOWS_GDI' && draft.queue_name ? '' : '请先选择电脑上的打印机。';
}

function whyPhoneCannot(
  { target_device_id, protocol, bluetooth_address, paper }: ProfileDraft,
  deviceId: Id | null,
): string {
  if (target_device_id !== deviceId) return '这台打印机连着另一部手机，请在那部手机上打印。';
  if (!bluetooth_address) return '请先连接手机的打印机，再保存设置。';
  if (protocol !== 'TSPL' && protocol !== 'CPCL') return '请先选择这台打印机的打印指令。';
  return protocol === 'CPCL' && paper.dpi !== 203 ? 'CPCL 打印机的分辨率应为 203 dpi。' : '';
}
