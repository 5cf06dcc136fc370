/*
 * Clicks the preview key on a page from openPanels and answers or fails the recorded requests by
 * hand. What the preview writes into the comparison line is then compared.
 */
import { beforeEach, expect, test } from 'vitest';
import { element } from '../../ui/page-under-test';
import { fill } from '../form-under-test';
import { openPanels, type PanelsUnderTest, text } from '../panels-under-test';
import { emptyDetails, type ShownDetails, shown } from './shown';
import { startUnitPrices } from './unit-prices';

let page: PanelsUnderTest;
const result = (): string => text('#posNetComparisonResult');
const press = (): void => {
  const key = element<HTMLButtonElement>('#previewPosNetComparison');
  // A click on a disabled button does nothing, so the key is enabled first.
  key.disabled = false;
  key.click();
};
const item = (rule_version: string, unit_price: string) => ({ rule_version, unit_price, denominator: '1 L' });

beforeEach(() => {
  page = openPanels();
  document.body.insertAdjacentHTML('beforeend', '<select id="priceStoreSelect"><option>s/1</option></select>');
  // The preview needs a detail that isn't null and an isCurrent that answers true: the one in
  // emptyDetails answers false, and replies would be dropped.
  Object.assign(shown, emptyDetails, { detail: {} as ShownDetails, isCurrent: () => true });
  startUnitPrices();
});

test('the label’s unit prices are shown for the price and the net content in the fields', async () => {
  // The price goes out as text made from a number, so 1.234,50 becomes 1234.5 without its last
  // zero.
  fill('retail_price', '1.234,50');
  element<HTMLInputElement>('#posNetQuantity').value = '500';
  element<HTMLSelectElement>('#posNetUnit').value = 'mL';
  press();
  const [request] = page.requests;
  expect(request?.path).toBe('/api/catalog/stores/s%2F1/unit-price-preview');
  expect(request?.options.json).toEqual({ price: '1234.5', net_quantity: '500', net_unit: 'mL' });
  await request?.answer({ status: 'success', items: [item('CABA', '$ 2'), item('NACIONAL', '$ 3')] });
  expect(result()).toBe('CABA：$ 2 / 1 L全国：$ 3 / 1 L');
});

test('a shop without a region is told where to choose one; the next product gets no old answer', async () => {
  press();
  await page.requests[0]?.answer({ status: 'missing_region', items: [] });
  expect(result()).toBe('请先在门店设置中确认价签适用地区。');
  press();
  // A raised generation makes the pending request outdated, so its failure isn't shown and the
  // waiting text stays.
  shown.generation += 1;
  await page.requests[1]?.fail(new Error('x'));
  expect(result()).toBe('正在计算单位价格…');
});
