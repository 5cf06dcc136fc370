/*
 * Saves a store's data in four different ways, lets the shop trade on, puts the old data back and
 * checks that the loss comes out on three sides: the product feed, the event stream and the book
 * places that a till has been told. The shop, its owner and the till are shared variables that
 * open() replaces after each restart, so the helpers read them at the time of the call. Each way
 * is a pair of functions, the first run before the trading and the second after it.
 */
import { cpSync, mkdtempSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { backupPaths, type ProductFeedPage } from '../../contract/backup';
import {
  booksPlaces,
  booksRestored,
  type CashierEntryResult,
  type CheckoutReceiptUpload,
  checkoutPaths,
  type KnownSales,
} from '../../contract/checkout';
import { corePaths } from '../../contract/core';
import { editorPaths, type PosProduct } from '../../contract/editor';
import { type SetupStatus, setupTokenHeader, storeHostPaths } from '../../contract/store-host';
import { receiptOf, soldLine, TestTill } from '../checkout/till-under-test';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

const folder = mkdtempSync(join(tmpdir(), 'put-back-'));
afterAll(() => rmSync(folder, { recursive: true }));

const dataDir = join(folder, 'shop');
const copyDir = join(folder, 'copy');

let shop: TestShop;
let owner: Visitor;
let till: TestTill;

/**
 * Starts on whatever lies in the data folder, so calling it after a stop continues with the files
 * found there. The sign-ins are made anew each time.
 */
async function open(): Promise<void> {
  shop = await startTestShop({ dataDir, demoProducts: 20 });
  owner = await shop.signedIn();
  till = new TestTill(await shop.signedIn('demo', 'till'));
}

/**
 * The shop is stopped first, so that it changes no file during the copy. The old target is removed
 * because cpSync merges into an existing folder, and files that only the newer state has would
 * otherwise stay. An empty part makes join give the folder itself.
 */
async function copyWhileClosed(from: string, to: string, part: string): Promise<void> {
  await shop.stop();
  rmSync(join(to, part), { recursive: true, force: true });
  cpSync(join(from, part), join(to, part), { recursive: true });
  await open();
}

/**
 * The token is asked for right before its use, because each server start makes another and some
 * ways restart the shop in between.
 */
async function setUp(path: string): Promise<void> {
  const computer = owner.at(shop.hostUrl);
  const { body } = await computer.get<SetupStatus>(`${storeHostPaths.setup}status`);
  const reply = await computer.post(storeHostPaths.setup + path, {}, { [setupTokenHeader]: body.setup_token });
  expect(reply.status).toBe(200);
}

/** How each takes its copy, and puts it back. */
const ways = {
  'the whole data folder': [() => copyWhileClosed(dataDir, copyDir, ''), () => copyWhileClosed(copyDir, dataDir, '')],
  'the shop’s database alone': [
    () => copyWhileClosed(dataDir, copyDir, 'stores'),
    () => copyWhileClosed(copyDir, dataDir, 'stores'),
  ],
  'the product’s own backup': [() => setUp('backup/run'), () => setUp('backup/restore')],
  'the same in the place of a lost database': [
    () => setUp('backup/run'),
    async () => {
      await shop.stop();
      // Cut to zero bytes while the shop is stopped, so the next start meets a file that exists
      // but is empty.
      truncateSync(join(dataDir, 'stores', `${demoResource}.db`), 0);
      await open();
      await setUp('backup/restore');
    },
  ],
} as const;

const sale = (pesos: number, entry: CashierEntryResult) => receiptOf([soldLine('', pesos * 100)], undefined, entry);

/** Answers how far the books have come. */
async function enter(receipt: CheckoutReceiptUpload): Promise<string> {
  await till.upload(receipt);
  const { body } = await till.post(receipt.client_receipt_id);
  expect(body.posting_status).toBe('posted');
  return body.books_place;
}

const feed = <Body = ProductFeedPage>(cursor: number) =>
  owner.get<Body>(`${backupPaths.feed}?check=false&refresh=false&limit=500&cursor=${cursor}`);

async function changePrices(barcodes: readonly string[], price: number): Promise<void> {
  for (const barcode of barcodes) {
    // A change must name the updated_at it is based on, hence a read before each one.
    const { body } = await owner.get<PosProduct>(editorPaths.product + barcode);
    const change = { retail_price: price, expected_updated_at: body.updated_at, request_id: `${barcode}-${price}` };
    expect((await owner.send('PATCH', editorPaths.product + barcode, change)).status).toBe(200);
  }
}

/** Until the page is told how far the changes have come. */
async function changesSince(number: string): Promise<{ kinds: string[]; last: string }> {
  const reply = await fetch(`${shop.url}${corePaths.resources}${demoResource}/events?after=${number}`, {
    headers: { cookie: owner.cookie },
  });
  // Text is gathered across parts, as an event may be split between two of them. Returning from
  // the loop cancels the stream, which need not end by itself.
  let text = '';
  for await (const part of reply.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    text += part;
    const last = /"event_id":(\d+)/.exec(text)?.[1];
    if (last) return { kinds: [...text.matchAll(/"kind":"(\w+)"/g)].map(([, kind = '']) => kind), last };
  }
  throw new Error(text);
}

test.each(Object.entries(ways))(
  'with %s put back, every device hears that the shop has lost something',
  async (_, way) => {
    const [copy, putBack] = way;
    rmSync(dataDir, { recursive: true, force: true });
    await open();
    const whole = (await feed(0)).body;
    const barcodes = whole.events.map(({ barcode }) => barcode);
    const { body: yesterday } = await till.enter();
    const early = sale(100, yesterday);
    await enter(early);
    await till.close(yesterday.shift.id, 100);
    const pageBefore = await changesSince('0');
    await copy();

    const { body: today } = await till.enter();
    const lost = [sale(200, today), sale(300, today)];
    const places = await Promise.all(lost.map(enter));
    await changePrices(barcodes.slice(0, 2), 900);
    const phone = (await feed(whole.next_cursor)).body.next_cursor;
    const page = await changesSince('0');
    await putBack();

    // The shop counts on, past where they stood.
    await changePrices(barcodes.slice(5, 14), 700);
    // Two changes were lost and nine were made since, so the number alone may already be past the
    // phone's cursor. The phone must either be refused and start from 0, or be sent the two
    // products whose prices went back.
    const { body: refused } = await feed<{ code?: string }>(phone);
    const read = await feed(refused.code === 'CURSOR_EXPIRED' ? 0 : phone);
    expect(read.body.events.map(({ barcode }) => barcode)).toEqual(expect.arrayContaining(barcodes.slice(0, 2)));
    for (const { last } of [page, pageBefore]) expect((await changesSince(last)).kinds).toContain('product');
    expect((await changesSince(page.last)).kinds).toContain('promotions');

    const late = sale(400, today);
    const present = await enter(late);
    const ask = (told: string[]) => till.visitor.get(`${checkoutPaths.receipts}?${booksPlaces}=${told.join()}`);
    expect((await ask([present])).status).toBe(200);
    // A place from after the copy gives the loss away even beside a valid one.
    expect(await ask([...places, present])).toMatchObject({ status: 409, body: { code: booksRestored } });
    const { body: known } = await till.visitor.post<KnownSales>(checkoutPaths.knownSales, {
      client_receipt_ids: [early, ...lost, late].map((receipt) => receipt.client_receipt_id),
    });
    expect(known).toMatchObject({ unknown: lost.map((receipt) => receipt.client_receipt_id), not_posted: [] });

    // Nobody knows their shift any more, and their money lies in the drawer that is counted next.
    for (const receipt of lost) await enter(receipt);
    const { body: next } = await till.enter({ cashier: { cashier_id: 2 } });
    // 200, 300 and 400 pesos make 900, or 90,000 cents, in three receipts; the early 100 went into
    // yesterday's shift. Closing with 900 in the drawer therefore leaves no difference.
    expect((await till.shift()).shift).toMatchObject({ receipt_count: 3, cash_sales_cents: 90_000 });
    expect((await till.close(next.shift.id, 900)).body.shift.difference_cents).toBe(0);
    await shop.stop();
  },
);
