import type { LabelPrintScope } from '../../../contract/label-print';
import { readText, writeText } from '../../core/storage';

type Owner = Pick<LabelPrintScope, 'author_kind' | 'actor_key' | 'resource_id' | 'device_id'>;

/** Under which this device keeps the user's default printer for this database. */
export const defaultPrinterKey = (scope: Owner): string =>
  `varno-label-default-printer-v1:${JSON.stringify([scope.author_kind, scope.actor_key, scope.resource_id, scope.device_id])}`;

/** Under which a submission waits for its answer. */
export const recoveryKey = (scope: Owner): string =>
  `varno-label-recovery-v1:${JSON.stringify([scope.actor_key, scope.author_kind, scope.resource_id, scope.device_id])}`;

/** Answers whether the device really keeps the text: what is printed must not be forgotten. */
export const keepText = (key: string, text: string): boolean => writeText(key, text) && readText(key) === text;
