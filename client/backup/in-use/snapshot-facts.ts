/*
 * Turns a backup's snapshot into two display texts: its last success through the shared date
 * formatter, its item count through the number formatter.
 */
import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { count } from '../../ui/numbers/amounts';

/** What people are told of a backup. */
export function snapshotFacts({ lastSuccess, itemCount }: DatabaseBackupSnapshot): { time: string; products: string } {
  return { time: displayInquiryUpdateDate(lastSuccess), products: count(itemCount) };
}
