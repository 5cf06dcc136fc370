import type { Id } from '../../../contract/values';
import { type ProductBackupStatus, readBridgeRecord } from '../../core/host/bridges';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { ProductBackupDiagnostics } from '../services';

type DiagnosticsReply = Partial<Omit<ProductBackupDiagnostics, 'key'>> & { error?: string };

/** Empty as long as nothing was copied; fails with the phone's own words. */
export function readProductBackupStatus({ id }: { id: Id }): Partial<ProductBackupStatus> {
  return readBridgeRecord<ProductBackupStatus>(window.VarnoAndroid?.getProductBackupStatus?.(String(id)));
}

/** Names one state of one copy, under one scope of products. */
export function androidProductBackupDiagnosticKey(
  { id }: { id: Id },
  { snapshot_id: snapshot, last_success: time, item_count: count }: Partial<ProductBackupStatus>,
): string {
  const identity = typeof snapshot === 'number' && snapshot >= 0 ? snapshot : String(time ?? '');
  return JSON.stringify([services.posProductMetadataCacheKey(), String(id), identity, count]);
}

let lastSaid: ProductBackupDiagnostics | undefined;

/** The phone counts its whole copy for this, so it is asked once for each state of the copy. */
export function readAndroidProductBackupDiagnostics(
  resource: { id: Id },
  status: Partial<ProductBackupStatus>,
): DiagnosticsReply {
  const key = androidProductBackupDiagnosticKey(resource, status);
  const known = [lastSaid, state.shownProductBackupDiagnostics].find((read) => read?.key === key);
  if (known) return known;
  const text = window.VarnoAndroid?.getProductBackupDiagnostics?.(String(resource.id));
  const reply: DiagnosticsReply = text ? JSON.parse(text) : {};
  if (!reply.error) lastSaid = { ...reply, key };
  return reply;
}

function isConfirmed(
  status: Partial<ProductBackupStatus>,
  { error, item_count, complete_item_count }: DiagnosticsReply,
): boolean {
  return (
    !error &&
    Number(item_count) === Number(status.item_count) &&
    Number(complete_item_count) === Number(status.complete_item_count)
  );
}

/** Half a catalogue must never pass for the whole one. */
export function verifiedAndroidBackupStatus(resource: { id: Id }): ProductBackupStatus {
  const status = readProductBackupStatus(resource);
  if (!isWhole(status)) throw new Error('这部手机还没有完整的商品备份。');
  if (!window.VarnoAndroid?.getProductBackupDiagnostics) {
    throw new Error('这个版本的手机程序不能核对商品备份，请更新后再用。');
  }
  if (!isConfirmed(status, readAndroidProductBackupDiagnostics(resource, status))) {
    throw new Error('手机里的商品备份不完整，请联网后重新备份。');
  }
  return status;
}

function isWhole(status: Partial<ProductBackupStatus>): status is ProductBackupStatus {
  return status.complete === true;
}
