/*
 * Gathers what the sales details may ask of the rest of the program into one object,
 * `salesDetailsControl`. Requests, notices and the opening of receipts go through `services`,
 * while dates, snapshots and stock changes are handed to their own modules. Whether a query is
 * sent depends on a flag in `state` that marks changed days.
 */
import { type BatchReadReply, type BatchReadRequest, inquiryPaths } from '../../../contract/inquiry';
import { type SalesDetailLine, type SalesDocuments, salesPaths } from '../../../contract/sales';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { salesDetailsDateChanged } from '../periods/details-range';
import { writeSalesDates } from '../periods/panels';
import { salesPresetDates } from '../periods/presets';
import type { SalesDetailsControl } from '../published';
import { salesLocalDate } from '../session/dates';
import { salesGuard, salesStorageScope } from '../session/scope';
import { captureDetails, restoreDetails } from './details-snapshot';
import { readStockChanges } from './stock-changes';

const kindNotices = { sales: '正在查看销售明细', inventory: '正在查看手动库存变动' };

/**
 * Sent as a POST to carry the barcodes, though it only reads; `changesNothing` says so to `api`.
 */
function readProducts(barcodes: string[]): Promise<BatchReadReply> {
  const request: BatchReadRequest = { barcodes, include_detail_fields: true };
  return services.api<BatchReadReply>(inquiryPaths.batchRead, {
    method: 'POST',
    json: request,
    changesNothing: true,
    preserveDatabaseSessionOnForbidden: true,
  });
}

/** Who may be chosen stands in every answer with receipts. */
function readPeople(): Promise<SalesDocuments> {
  // One short page of today's receipts is enough, as the rows themselves aren't what is wanted.
  const today = salesLocalDate();
  const query = new URLSearchParams({ start_date: today, end_date: today, page: '1', page_size: '10' });
  return services.api<SalesDocuments>(`${salesPaths.documents}?${query}`, {
    preserveDatabaseSessionOnForbidden: true,
  });
}

/**
 * Receipts are normally opened from a table row, so the line is dressed up as one, with the same
 * `dataset`. An absent operator becomes an empty text.
 */
async function openReceipt(line: SalesDetailLine): Promise<void> {
  await services.openSalesDocumentDetails({
    dataset: {
      receiptNo: line.receipt_no,
      register: line.register,
      soldAt: line.sold_at,
      operator: line.operator_name || '',
    },
  });
  // Waits until the receipt has been opened, then loads its details from the first page. If
  // opening throws, nothing is loaded.
  await services.loadSalesDetails(1);
}

export const salesDetailsControl: SalesDetailsControl = {
  guard: salesGuard,
  scope: salesStorageScope,
  // Whoever has changed the days is asked to search again, and may still be choosing.
  query: (page = 1, sortOnly = false) =>
    state.salesDetailsDatesChanged ? undefined : services.loadSalesDetails(page, sortOnly),
  dateChanged: salesDetailsDateChanged,
  // An information with a countdown, unlike the notice of `error`.
  kindChanged: (kind) => services.notice(kindNotices[kind], false, { tone: 'info', showCountdown: true }),
  error: (message) => services.notice(message, true),
  readInventory: readStockChanges,
  readProducts,
  readPeople,
  // The dates are written before the minute range is prepared for them. No search is started here.
  preset(key) {
    writeSalesDates('salesDetails', salesPresetDates(key));
    window.VarnoSalesMinuteRange?.prepare('salesDetails', true);
  },
  capture: captureDetails,
  openReceipt,
  restore: restoreDetails,
};
