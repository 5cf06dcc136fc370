import type { Page } from '@playwright/test';
import type { CheckoutReceipt } from '../client/checkout/services';
import type {} from '../client/core/sign-in/native-identity';
import type { CheckoutReceiptLine } from '../contract/checkout';

/** What its screen doesn't say, or only when it takes a while. */

export type KeptLine = Pick<CheckoutReceiptLine, 'barcode' | 'unit_price' | 'quantity'>;

/** On the device, by the page or by the app that shows it, whether they have been sent or not. */
export const keptSales = (page: Page): Promise<KeptLine[][]> =>
  page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((resolve, reject) => {
      const opening = indexedDB.open('lumatra-outage-checkout-v1', 2);
      opening.onsuccess = () => resolve(opening.result);
      opening.onerror = () => reject(opening.error);
    });
    const receipts = await new Promise<CheckoutReceipt[]>((resolve, reject) => {
      const reading = database.transaction('receipts').objectStore('receipts').getAll();
      reading.onsuccess = () => resolve(reading.result);
      reading.onerror = () => reject(reading.error);
    });
    database.close();
    const host = await window.NativeIdentity?.call<{ receipts: CheckoutReceipt[] }>('ledger.list');
    const sales = new Map(
      [...receipts, ...(host?.receipts ?? [])].map(({ client_receipt_id, payload }) => [client_receipt_id, payload]),
    );
    return [...sales.values()].map(({ items }) =>
      items.map(({ barcode, unit_price, quantity }) => ({ barcode, unit_price, quantity })),
    );
  });

/** Also when nobody has begun one. */
export const untilPaymentEnds = (page: Page, timeout?: number): Promise<unknown> =>
  page.waitForFunction(() => !window.OutageCheckout?.isPaymentCommitting?.(), undefined, { timeout });
