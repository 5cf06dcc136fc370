/*
 * Ties the checkout's paths to the functions that do the work. A handler first settles who is
 * asking, through one of the till functions or requireStoreAccess, then reads the input and hands
 * both on, with the shop's clock where time matters. It keeps no state of its own. Uploading and
 * posting a sale find their till through tillOfSale, while shifts, the register and the lists use
 * tillOf.
 */
import type { FastifyInstance } from 'fastify';
import {
  booksPlaces,
  type CashierShift,
  checkoutPaths,
  type KnownSales,
  type MobileRegister,
  mostNamedProducts,
  type PaymentPolicy,
  type ServerReceipt,
  type ShiftClosingReply,
  type ShiftContext,
  type ShiftOpeningReply,
  type SpeechPack,
  scalePosting,
} from '../../contract/checkout';
import type { Id } from '../../contract/values';
import { findResource } from '../database/grants';
import { conflict } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import { sendJson } from '../requests/json-reply';
import { header, requireStoreAccess } from '../rights/store-access';
import { storeDay } from '../store/store-time';
import { tillOfSale } from './ended-tills';
import { knownSales, requireSameBooks } from './known-sales';
import { paymentPolicy } from './payment-policy';
import { postReceipt, takeReceipt } from './receipts';
import { closeShift, openNextShift, ownOpenShift, registerOfDevice, shiftContext } from './shifts';
import { tillForPayment, tillOf } from './till';

/** A cart of some hundred lines with their offers. */
const largestReceipt = 4 * 1024 * 1024;

export function checkoutRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get<{ Params: { lease: Id } }>(
    `${checkoutPaths.paymentPolicy}:lease`,
    (request): PaymentPolicy => paymentPolicy(tillForPayment(request), request.params.lease),
  );

  app.get(checkoutPaths.catalog, async (request, reply) => {
    const store = requireStoreAccess(request, 'checkout_sale');
    const query = fieldsOf(request.query);
    // False if the query doesn't name any, and then the spread below adds nothing to the question.
    // What goes beyond mostNamedProducts is dropped without an error.
    const barcodes =
      query.has('barcodes') && query.text('barcodes', { min: 0, max: 10_000 }).split(',', mostNamedProducts);
    const storeId = findResource(shop.db, store.resourceId)?.store_id ?? '';
    // The day comes from the shop's clock, as the times of posting and closing do.
    const today = storeDay(shop.now());
    return sendJson(reply, await store.ask('checkoutCatalogue', { storeId, today, ...(barcodes && { barcodes }) }));
  });

  // The larger limit holds for this path alone. The key from the header is optional; takeReceipt
  // compares it with the receipt's own id.
  app.post(
    checkoutPaths.receipts,
    { bodyLimit: largestReceipt },
    (request): ServerReceipt => takeReceipt(tillOfSale(request), request.body, header(request, 'Idempotency-Key')),
  );

  // The header says which scale contract the till knows. Without it, sales with scale labels are
  // refused, and the till can ask again with it.
  app.post<{ Params: { id: Id } }>(
    `${checkoutPaths.receipts}/:id/post`,
    (request): ServerReceipt =>
      postReceipt(tillOfSale(request), request.params.id, header(request, scalePosting.header), shop.now()),
  );

  app.get(checkoutPaths.receipts, async (request, reply) => {
    const till = tillOf(request);
    const query = fieldsOf(request.query);
    // Checked before the shift is looked up, so a till that names other books gets the refusal and
    // not an empty list. A till that names none isn't checked.
    if (query.has(booksPlaces)) requireSameBooks(till.db, query.text(booksPlaces, { min: 0, max: 2000 }));
    const shift = ownOpenShift(till);
    // No open shift of this account on this device is no error: the till simply has nothing to
    // show.
    if (!shift) return [];
    const { ask } = requireStoreAccess(request, 'checkout_sale');
    return sendJson(reply, await ask('shiftReceipts', { id: shift.id, storeId: till.storeId }));
  });

  app.post(checkoutPaths.knownSales, (request): KnownSales => knownSales(tillOf(request).db, fieldsOf(request.body)));

  app.get(checkoutPaths.register, (request): MobileRegister => {
    const till = tillOf(request);
    // A device that never had a shift gets the usual number from registerOfDevice.
    return { register_code: registerOfDevice(till.db, till.deviceId), device_name: till.deviceName };
  });

  app.get<{ Params: { resource: Id } }>(`${checkoutPaths.shiftStatus}:resource`, (request): ShiftContext => {
    const till = tillOf(request);
    // The page may still hold the resource it was opened with. Answering it with the shift of
    // another one would mix up two databases.
    if (request.params.resource !== till.resourceId) throw conflict('门店的商品数据库已更换，请重新打开收银。');
    return shiftContext(till);
  });

  app.post(checkoutPaths.shifts, (request): ShiftOpeningReply => {
    // The cashier isn't part of the request's duty: openNextShift takes whoever signed in last on
    // this device with this account.
    const shift: CashierShift = openNextShift(tillOf(request), fieldsOf(request.body), shop.now());
    return { shift };
  });

  app.post<{ Params: { id: Id } }>(
    `${checkoutPaths.shifts}/:id/close`,
    (request): ShiftClosingReply => closeShift(tillOf(request), request.params.id, fieldsOf(request.body), shop.now()),
  );

  // This server has no voices: the pages speak with the device's own.
  app.get(
    checkoutPaths.speechPack,
    (): SpeechPack => ({
      installed: false,
      download_available: false,
      supported: false,
      size_bytes: 0,
    }),
  );
}
