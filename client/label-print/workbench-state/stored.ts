import type { LabelPrintScope } from '../../../contract/label-print';
import { isRecord } from '../../core/json-record';
import { forgetText } from '../../core/kept-texts';
import { readJson, storedKeys } from '../../core/storage';

type Owner = Pick<LabelPrintScope, 'author_kind' | 'actor_key' | 'resource_id' | 'device_id'>;

/** Under which this device keeps the user's default printer for this database. */
export const defaultPrinterKey = (scope: Owner): string =>
  `varno-label-default-printer-v1:${JSON.stringify([scope.author_kind, scope.actor_key, scope.resource_id, scope.device_id])}`;

/** Under which a submission waits for its answer. */
export const recoveryKey = (scope: Owner): string =>
  `varno-label-recovery-v1:${JSON.stringify([scope.actor_key, scope.author_kind, scope.resource_id, scope.device_id])}`;

const keptMs = 30 * 24 * 60 * 60 * 1000;

/** Records of finished prints would fill the device in the end. Their time is one in milliseconds or a text. */
export function forgetOldPrints(prefix: string, isFinished: (record: Record<string, unknown>) => boolean): void {
  for (const key of storedKeys(prefix)) {
    const record = readJson(key);
    if (!isRecord(record) || !isFinished(record)) continue;
    const at = new Date((record.updated_at ?? record.createdAt) as string | number).getTime();
    if (Date.now() - at > keptMs) forgetText(key);
  }
}
