import type { PrinterProfile } from '../../../contract/label-print';
import { isRecord } from '../../core/json-record';
import { keepText } from '../../core/kept-texts';
import { readText } from '../../core/storage';
import { isPhonePrinter } from '../phone-port/phone';
import { page } from '../workbench-state/page';
import { defaultPrinterKey } from '../workbench-state/stored';

const unreadable = '默认打印机的记录已损坏，请重新选择默认打印机。';
const noScope = '打印设置还没有加载好，请重新加载后再选择。';
const notKept = '默认打印机未保存，请检查本机存储后重试。';
const notUsable = '请先完成并保存这台打印机的协议与纸张设置。';

/** A phone's printer prints for that phone alone. */
export const isUsableDefault = (profile: PrinterProfile): boolean =>
  profile.can_print && (profile.target_kind !== 'ANDROID_BLUETOOTH' || isPhonePrinter(profile));

function profileOf(record: unknown): string | null {
  if (!isRecord(record) || record.version !== 1 || typeof record.profile_id !== 'string') return null;
  return record.profile_id;
}

/** Empty while this device has none; fails when what it kept can't be read. */
export function defaultPrinterId(): string {
  const text = page.scope ? readText(defaultPrinterKey(page.scope)) : '';
  if (!text) return '';
  let record: unknown = null;
  try {
    record = JSON.parse(text);
  } catch {
    // as unreadable as a record of another kind
  }
  const id = profileOf(record);
  if (id === null) throw new Error(unreadable);
  return id;
}

export function defaultProfile(): PrinterProfile | null {
  const id = defaultPrinterId();
  return page.profiles.find((profile) => profile.id === id && isUsableDefault(profile)) ?? null;
}

/** For this user on this device, in this database. */
export function keepDefaultPrinter(profileId: string): void {
  const profile = page.profiles.find(({ id }) => id === profileId);
  if (!profile || !page.initialised || page.busy || !isUsableDefault(profile)) throw new Error(notUsable);
  if (!page.scope) throw new Error(noScope);
  const record = JSON.stringify({ version: 1, profile_id: profileId });
  if (!keepText(defaultPrinterKey(page.scope), record)) throw new Error(notKept);
}
