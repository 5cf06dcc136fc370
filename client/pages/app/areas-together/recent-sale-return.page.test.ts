/*
 * Checks that edits typed into the product editor survive a visit to a sale's document. The page
 * answers from fixed data, two fields are changed, and opening the sale closes the dialog. Once
 * the editor is restored, a save must carry both typed values.
 */
import { expect, test, vi } from 'vitest';
import linkedPrice from '../../../catalog/linked-prices/field.html?raw';
import { start as startLinkedPrices } from '../../../catalog/linked-prices/start';
import { services } from '../../../core/services';
import { startRecentSales } from '../../../editor/sales/recent';
import { pretendHost } from '../../../ui/page-under-test';
import { barcode, contextReply, dialog, need, openEditorPage, product, save, type } from './editor-under-test';

const sale = {
  sold_at: '2026-03-12T10:11:12',
  receipt_no: '0001-77',
  register: '1',
  operator_name: 'Ana',
  quantity: 2,
};
const recentSales = { barcode, limit: 60, end_date: '2026-03-12', items: [sale] };

test('what was typed before a look at a sale’s document can still be saved', async () => {
  pretendHost('VarnoAndroid/1.0');
  Object.assign(window, { VarnoAndroid: { getProductBackupStatus: () => '{}' } });
  const page = openEditorPage({ openSalesDocumentDetails: async () => {}, setSubpageDetailShell: () => {} });
  const scope = { accountId: '1', resourceId: '7', deviceId: '', permissionKey: '', authorized: true, android: true };
  Object.assign(services, { currentDatabaseBackupScope: () => scope });
  const stored = product({ similar_code: 'YERBA-1' });
  // Only the path ending in /recent-sales gets the list; the others get the usual replies for the
  // stored product.
  page.answer = (path) => (path.endsWith('/recent-sales') ? recentSales : contextReply(path, stored));
  need('[data-area="linked-prices"]').outerHTML = linkedPrice;
  startLinkedPrices();
  startRecentSales();
  await services.openPosProductEditor(barcode);
  type('retail_price', '3250');
  type('similar_code', 'YERBA-2');

  // The sales are read beside the product.
  (await vi.waitFor(() => need('[data-recent-position]'))).click();
  need('[data-open-recent-sale]').click();
  // A timer fires after the promise callbacks that are already waiting, so the click has taken
  // effect before the dialog is checked.
  await new Promise((done) => setTimeout(done));
  expect(dialog().open).toBe(false);
  expect(services.restorePosRecentSalesEditor()).toBe(true);
  await save();
  // The typed text 3250 is written as a number.
  expect(page.writes[0]).toMatchObject({ body: { gid: 7, product: { retail_price: 3250, similar_code: 'YERBA-2' } } });
});
