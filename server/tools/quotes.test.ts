/*
 * Checks the made-up exchange rates twice over. The first test calls the quote functions directly
 * with chosen moments and needs no server; the second asks a running test shop for them over HTTP,
 * then changes how single sources behave and asks again.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type BankYuanQuote, type PesoQuote, ratePaths, type YuanQuote } from '../../contract/tools';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { testPaths } from '../test-controls';
import { bankYuanQuote, marketYuanQuote, pesoQuote } from './demo-quotes';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  vi.stubEnv('TEST_CONTROLS', '1');
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const hourMs = 3_600_000;

test('a source says the same all day, buys for less than it sells, and knows nothing of the future', () => {
  // Steps of five hours share no divisor with 24, so the loop comes past every hour of the day.
  for (let hour = 0; hour < 24 * 400; hour += 5) {
    // 03:00 UTC is midnight at -03:00, so taking off `hour % 24` leads back to the start of the
    // same day: hour 29 goes back 5 hours, to 24.
    const now = Date.parse('2026-01-01T03:00:00Z') + hour * hourMs;
    // Both times are taken out because they change within a day; what remains must not.
    const { fetched_at, source_updated_at, ...price } = pesoQuote('dolarhoy', now);
    expect(pesoQuote('dolarhoy', now - (hour % 24) * hourMs)).toMatchObject(price);
    expect(price.compra).toBeLessThan(price.venta);
    expect(Date.parse(`${price.quote_date}T${source_updated_at}-03:00`)).toBeLessThanOrEqual(now);
    const bank = bankYuanQuote(now);
    expect(bank.buying_rate).toBeLessThan(bank.selling_rate);
    expect(Date.parse(`${bank.quote_date}T${bank.quote_time}+08:00`)).toBe(Date.parse(bank.market_time));
    expect(Date.parse(marketYuanQuote('investing', now).rates.cny.market_time)).toBeLessThanOrEqual(now);
  }
});

test('every source answers for itself, and can be slow, refuse or leave something out', async () => {
  const market = (source: string) => owner.get<YuanQuote>(`${ratePaths.yuanRate}?source=${source}`);
  expect((await owner.get<PesoQuote>(ratePaths.bnaRate)).body.venta).toBeGreaterThan(0);
  expect((await owner.get<BankYuanQuote>(ratePaths.bocRate)).body.buying_rate).toBeGreaterThan(0);
  expect((await market('investing')).body.source).toBe('investing');
  expect((await market('__proto__')).status).toBe(400);

  await owner.post(testPaths.quotes, { source: 'dolarhoy', refuses: true });
  await owner.post(testPaths.quotes, { source: 'tradingview', leaves_out: 'cnh' });
  expect((await owner.get(ratePaths.dolarHoy)).status).toBe(502);
  expect(Object.keys((await market('tradingview')).body.rates)).toEqual(['cny']);
  // Behaviour is kept per source, so the other market still has both rates.
  expect(Object.keys((await market('investing')).body.rates)).toEqual(['cny', 'cnh']);
});
