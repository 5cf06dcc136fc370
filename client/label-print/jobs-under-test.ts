/*
 * Builds items, jobs and sheets for tests from fixed defaults, which a test adjusts through the
 * arguments it passes.
 */
import type { LabelPrintItem, LabelPrintJob, LabelPrintPage, PrintStatus } from '../../contract/label-print';
import { printerProfile } from './workbench-under-test';

/** For tests: jobs as the server answers them. */

export const itemWith = (status: PrintStatus, changes: Partial<LabelPrintItem> = {}): LabelPrintItem => ({
  item_id: 'item-1',
  barcode: '7790001',
  status,
  copies: 1,
  confirmed_copies: 0,
  ...changes,
});

/**
 * The status goes to the job and to its single item. Changes are spread last and replace whole
 * fields: items passed here bring their own statuses, and a job has no sheets unless pages are
 * given.
 */
export const jobWith = (status: PrintStatus, changes: Partial<LabelPrintJob> = {}): LabelPrintJob => ({
  id: 'job-1',
  profile: printerProfile(),
  status,
  items: [itemWith(status)],
  products: [{ barcode: '7790001', gid: 1, name: 'Yerba 1 kg' }],
  problem: '',
  confirmation_sync_pending: false,
  result_sync_pending: false,
  ...changes,
});

/** A sheet with places "a", "b" … */
export const sheetWith = (
  status: PrintStatus,
  slots: readonly string[],
  confirmed_slots: string[] = [],
): LabelPrintPage => ({
  page_id: `sheet-${slots[0]}`,
  status,
  slots: slots.map((slot_id) => ({ slot_id, gid: 1, barcode: '7790001', copies: 1 })),
  confirmed_slots,
  error: '',
});
