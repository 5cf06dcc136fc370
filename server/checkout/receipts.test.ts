/*
 * Sends sales through a running test shop by way of its requests and checks what becomes of them
 * in the answers, the sales reports, the stock and the shift. One shop, its owner, a till and that
 * till's entry are set up once and shared, so the stock that one test leaves is the stock that the
 * next one finds. A sale goes through two calls in this order: upload keeps it, post enters it
 * into the books. The reports are read as the owner, the stock mostly straight from the store's
 * database file.
 */
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Chance } from '../../client/core/chance-under-test';
import {
  type CashierEntryResult,
  checkoutPaths,
  type PaymentMethod,
  paymentMethods,
  type ServerReceipt,
  scalePosting,
  type UploadedPayment,
} from '../../contract/checkout';
import { editorPaths, type PosProduct } from '../../contract/editor';
import { type SalesDetails, type SalesDocuments, salesPaths } from '../../contract/sales';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { storeDay } from '../store/store-time';
import { testPaths } from '../test-controls';
import { decimal, receiptOf, soldLine, TestTill, worth } from './till-under-test';

let shop: TestShop;
let owner: Visitor;
let till: TestTill;
let entry: CashierEntryResult;

beforeAll(async () => {
  // The variable is set before the shop starts and taken back in afterAll, so it holds for the
  // server's whole life.
  vi.stubEnv('TEST_CONTROLS', '1');
  shop = await startTestShop({ demoProducts: 60 });
  owner = await shop.signedIn();
  till = await TestTill.open(shop, 'CARLOS');
  entry = (await till.enter({ openingCash: 1_000_000 })).body;
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await shop.close();
});

interface StockedProduct {
  barcode: string;
  stock: number;
  price: number;
}

/**
 * Opens the file anew on each call, so a later call sees what was booked in between. The order by
 * gid keeps an index pointing at the same product, and the tests pick by index so as not to sell
 * each other's goods.
 */
function products(): StockedProduct[] {
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`, { readonly: true });
  // Rounded before the cast, since a cast to INTEGER cuts off: 0.29 * 100 is 28.999… in floating
  // point and would become 28.
  const all = db.prepare<[], StockedProduct>(
    'SELECT barcode, stock, CAST(round(retail_price * 100) AS INTEGER) AS price FROM products ORDER BY gid',
  );
  try {
    return all.all();
  } finally {
    db.close();
  }
}

/**
 * Both ends of the range are this one day, so a sale that was booked on another day is missing
 * from the answers below.
 */
const today = storeDay(Date.now());
const range = `start_date=${today}&end_date=${today}`;
const linesOf = async (receiptNo: string) =>
  (await owner.get<SalesDetails>(`${salesPaths.details}?${range}&receipt_no=${receiptNo}`)).body.items;

test('a sale reaches the reports and the stock once, however often it comes', async () => {
  const [product] = products();
  if (!product) throw new Error('The shop is empty.');
  // Due is price * 3 - 5000 + 25000, paid is 20000 + price * 3 + 10000: 10000 comes back as
  // change, whatever the product costs. The item count is 3 + 1.
  const receipt = receiptOf(
    [soldLine(product.barcode, product.price, 3, 5000), soldLine('', 25_000)],
    [
      { method: 'qr', amount_minor: 20_000 },
      { method: 'pesos', amount_minor: product.price * 3 + 10_000 },
    ],
    entry,
  );
  const uploaded = await till.upload(receipt);
  expect(uploaded.body).toMatchObject({ posting_status: 'not_posted', change_cents: 10_000, item_count: 4 });

  // Three posts at the same time have to get the same receipt number, which shows that one booking
  // answered them all.
  const answers = await Promise.all([1, 2, 3].map(() => till.post(receipt.client_receipt_id)));
  const number = answers[0]?.body.pos_receipt_number ?? '';
  for (const { body } of answers)
    expect(body).toMatchObject({ posting_status: 'posted', pos_register: '98', pos_receipt_number: number });
  // takeReceipt leaves the lease out of its hash, so this counts as the same sale and the answer
  // shows the state it has by now.
  const renewed = { ...receipt, offline_authorization_lease: { lease_id: 'renewed' } as never };
  expect((await till.upload(renewed)).body.posting_status).toBe('posted');

  // Three posts and a second upload later, the quantity of 3 is gone from the stock a single time.
  const { body: shown } = await owner.get<PosProduct>(editorPaths.product + product.barcode);
  expect(shown.stock).toBeCloseTo(product.stock - 3, 4);
  expect(await linesOf(number)).toMatchObject([
    { barcode: product.barcode, quantity: 3, amount: (product.price * 3 - 5000) / 100, discount_amount: 50 },
    { barcode: '', entry_source: 'no_barcode', amount: 250 },
  ]);
  const { body } = await owner.get<SalesDocuments>(`${salesPaths.documents}?${range}&receipt_query=${number}`);
  // Cash is what stayed in the drawer: price * 3 + 10000 given, less 10000 change. The report
  // speaks in whole units, so 20000 by QR reads 200.
  expect(body.items).toMatchObject([
    { operator: entry.cashier.number, qr_amount: 200, cash_amount: (product.price * 3) / 100 },
  ]);
});

test('what is sold below the shop’s price shows in the reports, whatever the till says', async () => {
  const product = products()[2];
  if (!product) throw new Error('The shop is empty.');
  // Of a till that says it knew no higher price, and whose clock has begun anew.
  const line = soldLine(product.barcode, 100, 2);
  const receipt = { ...receiptOf([line], undefined, entry), created_at: '1970-01-01T00:00:10.000Z' };
  await till.upload(receipt);
  const { pos_receipt_number } = (await till.post(receipt.client_receipt_id)).body;
  // linesOf asks for today alone, so the line is found only if the sale was moved out of 1970. Two
  // at 100 make an amount of 2.00, and the rest up to twice the shop's price shows as discount.
  expect(await linesOf(pos_receipt_number)).toMatchObject([
    { amount: 2, original_retail_price: product.price / 100, discount_amount: (product.price * 2 - 200) / 100 },
  ]);
});

test('a sale made before a price went up is no discount', async () => {
  const product = products()[3];
  if (!product) throw new Error('The shop is empty.');
  const receipt = receiptOf([soldLine(product.barcode, product.price)], undefined, entry);
  await till.upload(receipt);
  // The order matters: the sale is kept, then the price rises by 100.00, then the sale is booked.
  // The booking thus meets a dearer product than the customer did.
  const path = editorPaths.product + product.barcode;
  const { updated_at } = (await owner.get<PosProduct>(path)).body;
  const dearer = { retail_price: product.price / 100 + 100, expected_updated_at: updated_at, request_id: 'dearer' };
  expect((await owner.send('PATCH', path, dearer)).status).toBe(200);
  const { pos_receipt_number } = (await till.post(receipt.client_receipt_id)).body;
  expect(await linesOf(pos_receipt_number)).toMatchObject([
    { original_retail_price: product.price / 100, discount_amount: 0 },
  ]);
});

test('a paid sale is taken with whatever texts its products have', async () => {
  // Texts that are too long or blank are mended instead of refused: 900 characters come back as
  // 500, a lone space as an empty text.
  const odd = { name: 'X'.repeat(900), specification: ' ', unit: '  ', promotion_info: 'Y'.repeat(900) };
  const { status, body } = await till.upload(receiptOf([{ ...oil(), ...odd }], undefined, entry));
  expect([status, body.items?.[0]?.specification, body.items?.[0]?.name.length]).toEqual([200, '', 500]);
});

test('a label of the scale takes its weight out of the stock', async () => {
  const all = products();
  const product = all.find(({ barcode }) => barcode.length === 7);
  if (!product) throw new Error('Nothing is sold by weight.');
  // The line costs a quarter of the product's price, so 0.25 has to leave the stock.
  const label = { ...soldLine(product.barcode, product.price / 4), scale_barcode: `${product.barcode}012508` };
  const receipt = receiptOf([label], undefined, entry);
  await till.upload(receipt);
  // Without the header postReceipt refuses a line with a scale barcode before it books anything,
  // so the same sale can still be posted with the header afterwards.
  expect((await till.post(receipt.client_receipt_id)).body.detail).toContain('旧秤签交易');
  const posted = await till.post(receipt.client_receipt_id, { [scalePosting.header]: scalePosting.contract });
  expect(posted.body.posting_status).toBe('posted');
  const left = products().find(({ barcode }) => barcode === product.barcode)?.stock;
  expect(left).toBeCloseTo(product.stock - 0.25, 3);
});

test('while the store computer is away sales are taken, and entered when it is back', async () => {
  const receipt = receiptOf([soldLine(products()[1]?.barcode ?? '', 319_000)], undefined, entry);
  await owner.post(testPaths.host, { online: false });
  try {
    expect((await till.context()).database_offline).toBe(true);
    expect((await till.upload(receipt)).status).toBe(200);
    // The refused post leaves its wish on the row. Uploading the same sale again changes nothing
    // and serves here to read that state back.
    expect((await till.post(receipt.client_receipt_id)).status).toBe(503);
    expect((await till.upload(receipt)).body.posting_status).toBe('pending');
  } finally {
    // In a finally, because the tests share the shop: after a failed expectation the later ones
    // would otherwise meet a store computer that is still away.
    await owner.post(testPaths.host, { online: true });
  }
  expect((await till.post(receipt.client_receipt_id)).body.posting_status).toBe('posted');
});

/**
 * One line of 1000.00. The amounts in the table below are built around this total, so they change
 * with it.
 */
const oil = () => soldLine('7791234567898', 100_000);

test.each<[string, () => object, number]>([
  ['less paid than due', () => ({ paid_amount: '999.99', cash_paid_amount: '999.99' }), 400],
  ['payments that add up to something else', () => ({ payments: [{ method: 'pesos', amount_minor: 99_999 }] }), 400],
  [
    'change that nobody gave in pesos',
    () => ({
      ...{ paid_amount: '1500.00', cash_paid_amount: '0.00', transfer_paid_amount: '1500.00' },
      payments: [{ method: 'qr', amount_minor: 150_000 }],
    }),
    400,
  ],
  [
    'credit without a name',
    () => ({
      ...{ cash_paid_amount: '0.00', transfer_paid_amount: '1000.00' },
      payments: [{ method: 'fiado', amount_minor: 100_000, customer_ref: ' ' }],
    }),
    400,
  ],
  ['an amount with a comma', () => ({ paid_amount: '1000,00' }), 400],
  ['no products', () => ({ items: [] }), 400],
  [
    'an amount that no book has room for',
    () => ({ items: [{ ...oil(), unit_price: '999999999.99', quantity: 1e6 }] }),
    400,
  ],
  ['another shop', () => ({ store_id: 'store-of-somebody-else' }), 409],
])('a sale with %s is refused for good', async (_title, change, status) => {
  // The change is laid over a good receipt field by field, so a list such as items or payments is
  // replaced whole.
  const receipt = { ...receiptOf([oil()], undefined, entry), ...change() };
  expect((await till.upload(receipt)).status).toBe(status);
  // Posting finds nothing, which shows that the refused upload left no row behind.
  expect((await till.post(receipt.client_receipt_id)).status).toBe(404);
});

test('a sale stays what it was, and in the shift of its own till', async () => {
  const receipt = receiptOf([oil()], undefined, entry);
  await till.upload(receipt);
  // Same client_receipt_id, other content: the hash no longer fits the row that was kept.
  const changed = { ...receipt, receipt_number: 'TD-20260305-101113-abcdef12' };
  expect(await till.upload(changed)).toMatchObject({ status: 409, body: { code: 'REQUEST_CHANGED' } });

  const other = await TestTill.open(shop, 'LINMEI');
  // The receipt is built from the first till's entry but sent by another till.
  expect((await other.upload(receiptOf([oil()], undefined, entry))).body.code).toBe('OTHER_SHIFT');
  // Somebody else's sale gets the same 404 as one that doesn't exist.
  expect((await (await TestTill.open(shop, 'HONGYUN')).post(receipt.client_receipt_id)).status).toBe(404);
  expect((await new TestTill(shop.stranger()).upload(receipt)).status).toBe(401);
});

/** Split over some ways of paying, the last of them cash with change. */
function randomPayments(chance: Chance, total: number): UploadedPayment[] {
  const payments: UploadedPayment[] = [];
  let due = total;
  for (const method of chance.some(paymentMethods.filter((code) => code !== 'pesos')).slice(0, 3)) {
    // A new rate for each round, from 900 up to just over 1600 pesos to the dollar. It is sent for
    // dollars alone.
    const exchange_rate = `${chance.whole(900, 1600)}.${chance.whole(0, 9999)}`;
    // Dollars are capped at due / 2000, which stays below what is due even at the highest rate: of
    // 100000 at most 50 dollar cents, worth some 80000. The lower bound of 1 can break this for
    // small sums, as one dollar cent may be worth more than 1000.
    const payment: UploadedPayment = {
      method,
      amount_minor: chance.whole(1, Math.max(1, Math.floor(due / (method === 'dollars' ? 2000 : 2)))),
      ...(method === 'dollars' ? { exchange_rate } : {}),
      ...(method === 'fiado' ? { customer_ref: 'Sra. Gómez' } : {}),
    };
    // Left out instead of cut down, so what is due never falls below zero. Once nothing is due,
    // even an amount of 1 ends here.
    if (worth(payment) > due) continue;
    due -= worth(payment);
    payments.push(payment);
  }
  // Either the exact rest or the next full 100000: of 123456 due, 200000 is given and 76544 is
  // change. If nothing is left, no cash line is added.
  const given = chance.happens(2) ? due : Math.ceil(due / 100_000) * 100_000;
  return given > 0 ? [...payments, { method: 'pesos', amount_minor: given }] : payments;
}

test('three hundred sales of any kind add up to the shift, the reports and the stock, to the cent', async () => {
  // Differs on each run and is named in the messages of the main checks, so that a failing run can
  // be repeated with the same sales.
  const seed = Math.floor(Math.random() * 1e9);
  const chance = new Chance(seed);
  const busy = await TestTill.open(shop, 'LINMEI');
  const { body: shift } = await busy.enter({ cashier: { cashier_id: 2 } });
  // Taken right before the sales, since the earlier tests have already changed the stock.
  const before = products();
  const sold = new Map<string, number>();
  const taken = new Map<PaymentMethod, number>();
  let dollars = 0;
  const receipts = Array.from({ length: 300 }, () => {
    const lines = Array.from({ length: chance.whole(1, 6) }, () => {
      const { barcode, price } = chance.oneOf(before);
      const quantity = chance.whole(1, 4);
      sold.set(barcode, (sold.get(barcode) ?? 0) + quantity);
      // The discount is at most the price of one unit and at least one is sold, so a line can't
      // fall below zero.
      return soldLine(barcode, price, quantity, chance.happens(3) ? chance.whole(0, price) : 0);
    });
    // Rounded, since 1.15 * 100 gives 114.99… in floating point.
    const total = lines.reduce((sum, line) => sum + Math.round(Number(line.line_total) * 100), 0);
    const payments = randomPayments(chance, total);
    const change = payments.reduce((sum, payment) => sum + worth(payment), 0) - total;
    for (const payment of payments) {
      // Change is given out of the cash alone: of 200000 pesos with 76544 change, 123456 count as
      // taken.
      const kept = worth(payment) - (payment.method === 'pesos' ? change : 0);
      taken.set(payment.method, (taken.get(payment.method) ?? 0) + kept);
      // Dollars are added up twice, here in their own cents and in the map above by what they are
      // worth in pesos.
      if (payment.method === 'dollars') dollars += payment.amount_minor;
    }
    return receiptOf(lines, payments, shift);
  });

  // Each till sends one after the other; of some the answer is lost, and others are sent twice.
  await owner.post(testPaths.faults, { path: '/receipts', method: 'POST', kind: 'abort', hits: 'answer', times: 40 });
  // A broken connection counts as status 0, and whatever isn't a 200 is sent again. The server may
  // have kept the sale although its answer got lost, so repeats must not count twice.
  const untilAnswered = async (send: () => Promise<{ status: number }>): Promise<void> => {
    for (let status = 0; status !== 200; )
      status = await send().then(
        (answer) => answer.status,
        () => 0,
      );
  };
  const waiting = [...receipts];
  const sendAll = async (): Promise<void> => {
    // The twelve senders share one list. Nothing is awaited between taking a sale and starting on
    // it, so no two of them get the same one.
    for (let receipt = waiting.pop(); receipt; receipt = waiting.pop()) {
      const { client_receipt_id } = receipt;
      // The loop variable is assigned anew, so the closures hold on to this constant instead.
      const sale = receipt;
      await untilAnswered(() => busy.upload(sale));
      await untilAnswered(() => busy.post(client_receipt_id));
      // Some sales come once more after they have been posted.
      if (client_receipt_id.endsWith('7')) await untilAnswered(() => busy.upload(sale));
    }
  };
  await Promise.all(Array.from({ length: 12 }, sendAll));

  const cash = taken.get('pesos') ?? 0;
  const all = [...taken.values()].reduce((sum, amount) => sum + amount, 0);
  const { shift: figures } = await busy.shift();
  const story = `Seed ${seed}`;
  expect(figures, story).toMatchObject({
    receipt_count: 300,
    current_cash_sales_cents: cash,
    fiado_cents: taken.get('fiado') ?? 0,
    other_received_cents: all - cash - (taken.get('fiado') ?? 0),
    payment_method_totals: { dollars: { equivalent_cents: taken.get('dollars'), amount_minor: dollars } },
  });
  // The list stops at the 200 newest, while the shift's own count above goes over all 300.
  expect((await busy.visitor.get<ServerReceipt[]>(checkoutPaths.receipts)).body).toHaveLength(200);

  const path = `${salesPaths.documents}?${range}&operator=${shift.cashier.number}&register=98`;
  const { summary } = (await owner.get<SalesDocuments>(path)).body;
  // What was sold on credit is part of the reports' sum too, so it is compared with the total of
  // all ways of paying.
  expect([summary.receipt_count, Math.round(summary.sale_amount * 100)], story).toEqual([300, all]);
  for (const { barcode, stock } of products()) {
    const was = before.find((product) => product.barcode === barcode)?.stock ?? 0;
    expect(stock, `${story}, ${barcode}`).toBeCloseTo(was - (sold.get(barcode) ?? 0), 3);
  }
  // Counting exactly the cash that was kept leaves no difference, as this shift was entered
  // without naming any opening cash.
  expect((await busy.close(shift.shift.id, Number(decimal(cash)))).body.shift.difference_cents).toBe(0);
});
