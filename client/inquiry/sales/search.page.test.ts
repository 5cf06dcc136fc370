/*
 * Runs whole sales inquiries on an opened page, from the search to the list, the confirmation and
 * the status line. The catalogue's answers are set beforehand, or held back with `later` so that a
 * test can act while a request is under way. The stubbed dialog notes each question and gives the
 * reply in `answer`.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { type Asked, later, type OpenInquiry, openInquiry, products, search, settled } from '../inquiry-under-test';

let page: OpenInquiry;
let questions: string[];
let answer: boolean;

const status = () => element('#globalSearchStatus').textContent ?? '';
/**
 * Each product sells as many as its barcode says, so the highest barcode has to come first.
 */
const figures = ({ query }: Asked) => ({
  items: Object.fromEntries(
    (query.get('codes') ?? '').split(',').map((code) => [code, { sales_30_days: Number(code) }]),
  ),
});

beforeEach(() => {
  page = openInquiry();
  questions = [];
  answer = true;
  window.LumatraDialog = {
    confirm: async (options) => {
      questions.push(typeof options === 'object' ? String(options.message) : '');
      return answer;
    },
    alert: async () => true,
    close: () => {},
  };
});
afterEach(() => {
  delete window.LumatraDialog;
});

// The limit lies between the two cases: 30 products are read without a question, 31 only after
// one.
it.each([
  [30, 0],
  [31, 1],
])('asks before it reads the sales of many products: %i', async (count, asked) => {
  page.catalogue.answer(inquiryPaths.search, products(count));
  page.catalogue.answer(inquiryPaths.salesSummaryBatch, figures);
  await search('leche', 'sales');
  expect(questions).toHaveLength(asked);
  expect(state.marketDisplayRows.map(({ barcode }) => barcode).slice(0, 2)).toEqual([String(count), String(count - 1)]);
  expect(status()).toContain(`${count}/${count}`);
});

// Declining drops only the figures: the 40 products stay listed, and no request for sales is sent.
it('leaves the list as it is when nobody wants the figures', async () => {
  answer = false;
  page.catalogue.answer(inquiryPaths.search, products(40));
  await search('leche', 'sales');
  expect(page.catalogue.to(inquiryPaths.salesSummaryBatch)).toHaveLength(0);
  expect(state.marketSearchRows).toHaveLength(40);
  expect(element('#marketSearchBody').textContent).toContain('未读取');
});

it('stops when told to, and drops what still comes', async () => {
  const slow = later();
  page.catalogue.answer(inquiryPaths.search, products(3));
  page.catalogue.answer(inquiryPaths.salesSummaryBatch, slow.promise);
  await search('leche', 'sales');
  const stop = element<HTMLButtonElement>('.sales-inquiry-progress button');
  stop.click();
  expect(stop.disabled).toBe(true);
  // The figure arrives after the stop; were it used, the table would show it as sold.
  await slow.give({ items: { 1: { sales_30_days: 5 } } });
  expect(status()).toContain('已停止');
  expect(element('#marketSearchBody').textContent).not.toContain('售出');
});

it('waits for the inquiry before it, which asks for nothing more', async () => {
  const slow = later();
  page.catalogue.answer(inquiryPaths.search, slow.promise, products(2, 5));
  page.catalogue.answer(inquiryPaths.salesSummaryBatch, figures);
  await search('leche', 'sales');
  await search('yerba');
  // The second search sends nothing while the first still waits for its reply.
  expect(page.catalogue.asked).toHaveLength(1);
  // A full page of 300 would normally lead to a second page and then to figures. Neither is asked
  // for, because the inquiry has been replaced.
  await slow.give(products(300));
  await settled();
  expect(page.catalogue.asked.map(({ query }) => query.get('q') ?? query.get('codes'))).toEqual([
    'leche',
    'yerba',
    '5,6',
  ]);
  expect(state.marketSearchRows.map(({ barcode }) => barcode)).toEqual(['5', '6']);
});

it('says so when the question changes under it', async () => {
  const slow = later();
  page.catalogue.answer(inquiryPaths.search, slow.promise);
  await search('leche', 'sales');
  // Changing the mode makes the waiting reply belong to another question, so its three products
  // are not listed.
  services.setInquirySearchMode('keyword');
  await slow.give(products(3));
  expect(status()).toContain('已经改变');
  expect(state.marketSearchRows).toEqual([]);
});
