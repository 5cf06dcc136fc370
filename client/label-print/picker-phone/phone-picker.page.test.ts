/*
 * Runs the phone's product picker in a page made from test markup, from the first reading of the
 * list to scans that join it. The setup puts stubs and markup in place, starts the picker and
 * waits until 230 products are read. The tests then press keys or hand over codes, and look at the
 * shared page state, the drawn cards and the notices gathered on the way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { provide, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { answerProducts, markup, productRow, productRows } from '../picker/picker-under-test';
import { takeLabelScan } from '../picker/search';
import { startPicker } from '../picker/start';
import { changeTableRecord } from '../picker-table/settings';
import { page } from '../workbench-state/page';
import { answers, beginLabels, sentTo } from '../workbench-under-test';
import { applyPhoneSearchMethods } from './method-keys';
import { startPhonePicker } from './start';

const notices: string[] = [];
/**
 * Looked up anew at each call, since a change of order draws the list again.
 */
const cards = () => [...document.querySelectorAll<HTMLInputElement>('.lp-cards [data-label-code]')];
/**
 * In document order, so that a comparison checks the order of the keys as well as which are shown.
 */
const searchKeys = () =>
  [...element('#lpSearchModes').querySelectorAll<HTMLElement>('.key:not([hidden])')].map((key) => key.textContent);

beforeEach(async () => {
  notices.length = 0;
  provide({ notice: (text: string) => void notices.push(text) });
  beginLabels();
  vi.stubGlobal('VarnoAndroid', {});
  document.body.innerHTML = markup;
  startPicker();
  startPhonePicker();
  page.initialised = true;
  // More rows than the 200 that are drawn at once, so that rows read and rows drawn can be told
  // apart.
  answerProducts(productRows(230));
  services.showWaitingLabels();
  await vi.waitFor(() => expect(page.products.rows).toHaveLength(230));
});

test('the phone reads the whole list and shows it as shelf labels, of which a press chooses one', () => {
  expect(cards()).toHaveLength(200);
  expect(sentTo('products')).toHaveLength(2);
  cards()[1]?.closest('label')?.click();
  expect([...page.products.selected]).toEqual(['7792']);
  // The same order again is turned round.
  for (const _ of ['up', 'down']) element('[data-label-sort="name"]').click();
  // The list starts by time of change, so the first press sorts by name upwards and the second
  // downwards; the last of the 230 products then leads.
  expect(cards()[0]?.dataset.labelCode).toBe('779230');
});

test('the keys below the search box are those that the user has chosen, in his order', () => {
  expect(searchKeys()).toEqual(['关键词', '条码', '扫码', '筛选']);
  changeTableRecord({ searchMethods: { order: ['category', 'supplier'], selected: ['supplier', 'category'] } });
  applyPhoneSearchMethods();
  expect(searchKeys()).toEqual(['分类', '供方货号', '筛选']);
  // The keyword mode has lost its key. Supplier is pressed instead: it comes first among the
  // selected, though second in the order.
  expect(element('[data-label-search-mode="supplier"]').ariaPressed).toBe('true');
});

test('what the camera or the scanner reads joins the list, chosen', async () => {
  answerProducts([productRow(900)]);
  vi.stubGlobal('LumatraAppBridge', {
    ...window.LumatraAppBridge,
    async scanLabelBarcode({
      onCodes,
      onClose,
    }: {
      onCodes: (codes: string[], frame: object) => void;
      onClose: () => void;
    }) {
      // The spaces around the code must be gone by the time it is in the selection.
      onCodes([' 779900 '], { isCurrent: () => true });
      onClose();
      return true;
    },
  });
  element('#lpScanProduct').click();
  await vi.waitFor(() => expect([...page.products.selected]).toEqual(['779900']));
  // A scan is turned away while the page is busy, so the second one has to wait for this.
  await vi.waitFor(() => expect(page.busy).toBe(false));

  answerProducts([productRow(901)]);
  expect(takeLabelScan('779901')).toBe(true);
  await vi.waitFor(() => expect([...page.products.selected]).toEqual(['779900', '779901']));
});

test('codes that are scanned faster than they are found all join the list', async () => {
  // Answers each query with its own product: 779901 gives place 901.
  answers.set('products', (_: unknown, path: string) => {
    const code = new URLSearchParams(path.split('?')[1]).get('query') ?? '';
    return { query_id: code, total: 1, items: [productRow(Number(code.slice(3)))], next_cursor: null };
  });
  for (const place of [901, 902, 903]) expect(takeLabelScan(`779${place}`)).toBe(true);
  await vi.waitFor(() => expect([...page.products.selected]).toEqual(['779901', '779902', '779903']));
  expect(notices).toEqual([]);
});

test('a scan that can’t join the list says so', () => {
  page.busy = true;
  expect(takeLabelScan('779901')).toBe(true);
  expect(notices[0]).toContain('779901 没有加入列表');
  // With the labels hidden the scan isn't taken at all, which the caller learns from false.
  element('#labels').hidden = true;
  expect(takeLabelScan('779901')).toBe(false);
});
