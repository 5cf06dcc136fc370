/*
 * Runs the preview, the batch editor and the design preview against the real panel markup, with
 * prepared answers in place of the server. `beforeEach` builds a saved printer profile and a
 * choice of A and B, and each test then changes what it is about. The tests look at three things:
 * what was sent, what stands in the page, and which message a refusal carries.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { LabelPreview, LabelProductRow } from '../../../contract/label-print';
import { element } from '../../ui/page-under-test';
import markup from '../jobs/panel.html?raw';
import { emptyProductList, page } from '../workbench-state/page';
import { answers, beginLabels, printerProfile, scopeOf, sent, sentTo } from '../workbench-under-test';
import { renderBatchEditor, startBatchEditor } from './batch-editor';
import { labelTotal } from './copies';
import { previewLayout } from './design-preview';
import { clearPreview, previewLabels } from './preview';

const item = (barcode: string) => ({ barcode, gid: 1, expected_version: 'v1' });
/**
 * The markup in the name would turn into an element if a line were drawn without escaping.
 */
const row = (barcode: string) => ({ barcode, name: `<i>${barcode}</i>` }) as LabelProductRow;
const preview = (changes: Partial<LabelPreview> = {}): LabelPreview => ({
  can_print: true,
  preview_sha256: 'seen',
  items: [],
  ...changes,
});
const layout = { schema: 1, objects: [] } as never;
const copies = () => element<HTMLInputElement>('#lpCopies');

function choose(...barcodes: string[]): void {
  Object.assign(page.products, { result: { query_id: 'q', total: barcodes.length }, rows: barcodes.map(row) });
  // This adds to the selection without emptying it, while the rows are replaced. A and B from
  // `beforeEach` therefore stay chosen when a test chooses others.
  for (const barcode of barcodes) page.products.selected.add(barcode);
  answers.set('selection', { items: barcodes.map(item) });
}

beforeEach(() => {
  beginLabels();
  vi.stubGlobal('VarnoLabelTemplates', undefined);
  document.body.innerHTML = `<p id="lpStatus"></p>${markup}`;
  // The listeners are bound to elements, so the markup has to be in place first; otherwise nothing
  // is found and nothing is bound.
  startBatchEditor();
  const profile = printerProfile();
  Object.assign(page, {
    ...{ initialised: true, scope: scopeOf('7'), profiles: [profile], profile, products: emptyProductList() },
  });
  answers.set('previews', preview());
  // It writes into `page.products`, so it has to follow the assignment that puts a fresh list
  // there.
  choose('A', 'B');
});

test.each([
  ['501 products', () => choose(...Array.from({ length: 501 }, (_, place) => `${place}`)), '一次最多打印 500 件'],
  ['0 copies', () => (copies().value = '0'), '每件张数请输入1至100。'],
  ['101 copies', () => (copies().value = '101'), '每件张数请输入1至100。'],
  ['half a copy', () => (copies().value = '1.5'), '每件张数请输入1至100。'],
  ['settings that aren’t saved', () => (page.settingsChanged = true), '请先保存打印设置'],
])('%s are refused before anything is asked', async (_case, prepare, message) => {
  prepare();
  await expect(previewLabels()).rejects.toThrow(message);
  // An empty list shows that the refusal came before the first request, not from an answer.
  expect(sent).toEqual([]);
});

test.each([
  [
    'the default template',
    () => vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => ({ name: '新' }), refresh() {} }),
    '默认模板已变化，请重新预览。',
  ],
  ['the choice', clearPreview, '请重新预览'],
])('a preview counts for nothing when %s has changed meanwhile', async (_case, change, message) => {
  // The answer is a function so that the change happens while the preview is under way, after the
  // stamp and the counter were noted.
  answers.set('previews', () => {
    change();
    return preview({ items: [{ product: { name: 'A' }, png_base64: 'AA==', selection: { copies: 1 } }] });
  });
  await expect(previewLabels()).rejects.toThrow(message);
  expect([page.preview, element('#lpPreviewList').childElementCount]).toEqual([null, 0]);
});

test('each product comes as often as was said for it, and those taken out again don’t come', async () => {
  const details = element<HTMLDetailsElement>('.lp-batch-editor');
  choose('A', 'B', 'C');
  // B is excluded here, yet the prepared `selection` answer still holds it. Its absence from the
  // request below comes from the filter in `chosenItems`.
  Object.assign(page.products, { allSelected: true, selected: new Set(), excluded: new Set(['B']) });
  // The browser fires `toggle` only later, so the lines are drawn by hand to have the field at
  // once.
  details.open = true;
  renderBatchEditor();
  const field = element<HTMLInputElement>('[data-barcode="A"] input');
  const type = (text: string) => {
    field.value = text;
    field.dispatchEvent(new Event('change', { bubbles: true }));
  };
  type('3');
  type('0');
  // The 0 was refused and the 3 came back. A has 3 and C gets 1 from the field for all, which
  // makes 4.
  expect([field.value, page.statusText, labelTotal()]).toEqual(['3', '每件张数应为1至100。', 4]);
  await previewLabels();
  expect(sentTo('previews')[0]?.body).toMatchObject({
    items: [
      { ...item('A'), copies: 3 },
      { ...item('C'), copies: 1 },
    ],
  });

  copies().value = '2';
  copies().dispatchEvent(new Event('input'));
  // The total is 4 again, for another reason: the 3 of A was deleted, and A and C now get 2 each.
  expect([page.preview, labelTotal()]).toEqual([null, 4]);
});

test('labels that can’t be printed come first; what isn’t a picture isn’t shown as one, and names stay text', async () => {
  const label = { product: { name: '<b>A</b>' }, selection: { copies: 2 } };
  // The faulty item comes second here and is expected first below. Its quotes and angle brackets
  // fail the base64 pattern, so it must show neither a picture nor the injected `img`.
  const items = [
    { ...label, png_base64: 'AA==' },
    { ...label, png_base64: '"><img src=x>', error: '条码不对' },
  ];
  answers.set('previews', preview({ can_print: false, items }));
  await previewLabels();
  const shown = [...element('#lpPreviewList').children];
  expect(shown.map((entry) => entry.querySelectorAll('img').length)).toEqual([0, 1]);
  expect(shown.map((entry) => entry.textContent?.replace(/\s+/g, ''))).toEqual(['<b>A</b>2张条码不对', '<b>A</b>2张']);
  expect(page.statusText).toBe('预览有错误，请调整后重新预览。');
});

test('a layout that is still being drawn is shown with the chosen products, and can’t be printed', async () => {
  answers.set('design-previews', preview({ is_reference: true, can_print: false }));
  vi.stubGlobal('VarnoLabelDesigner', { compileForPrint: (drawn: object) => ({ ...drawn, compiled: true }) });
  expect((await previewLayout(layout)).is_reference).toBe(true);
  expect(sentTo('design-previews')[0]?.body).toMatchObject({
    design_layout: { compiled: true },
    profile_id: 'profile-1',
  });
  // `can_print` is true by default in `preview`, so this answer says it is a reference and yet
  // printable, which has to be refused.
  answers.set('design-previews', preview({ is_reference: true }));
  await expect(previewLayout(layout)).rejects.toThrow('参考预览结果无效，请重新预览');
  page.products.selected.clear();
  await expect(previewLayout(layout)).rejects.toThrow('勾选商品');
});
