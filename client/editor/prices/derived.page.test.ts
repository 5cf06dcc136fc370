/*
 * Drives the derived prices through the editor's form: fields are filled, and the texts that the
 * other fields then show are compared. The same sums run in a plain browser and on pretended
 * Windows and Android hosts, which round and write amounts differently. Tests that need a host
 * enter it before they open the form. A purchase in dollars is played by a small object on the
 * window.
 */
import { afterEach, expect, test } from 'vitest';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import type { UsdPurchase } from '../../purchase/services';
import { startDecimalFields } from '../../ui/numbers/decimal-handlers';
import { nextFrame, pretendHost } from '../../ui/page-under-test';
import { field, fill, openForm } from '../form-under-test';

const shown = (...names: string[]): string[] => names.map((name) => field(name).value);
const outputs = (): string[] => shown('after_tax_price', 'suggested_retail_price');

/**
 * An empty token stands for the plain browser, which gets no decimal fields. They aren't started
 * again once their global is there.
 */
function enterHost(token: string): void {
  pretendHost(token);
  if (token && !window.VarnoArgentinaNumbers) startDecimalFields();
}

// Left on the window, the dollar purchase would give later tests its cost of 500.
afterEach(() => {
  delete window.VarnoUsdPurchase;
});

// 1008 with 21 % is 1219.68, and 30 % on that is 1585.58, so the full ten is 1590. The browser
// goes on from 1220 and gets 1586, which ends at the same ten.
test.each([
  ['', ['1.220', '1.590'], ['4', '4']],
  ['VarnoWindows/2.0', ['1.219,68', '1.590'], ['3,66', '3,66']],
  ['VarnoAndroid/3.0', ['1.219,68', '1.590'], ['3,66', '3,66']],
])('prices follow from cost, fees and profit while they are typed [%s]', (host, expensive, cheap) => {
  enterHost(host);
  openForm();
  fill('cost_price', '1008');
  fill('total_fee_percent', '21');
  fill('profit_percent', '30');
  expect(outputs()).toEqual(expensive);
  fill('cost_price', host ? '3,33' : '3.33');
  fill('total_fee_percent', '10');
  fill('profit_percent', '');
  expect(outputs()).toEqual(cheap);
});

// The price typed last leads: 120 / 12 is 10, and with 10 pieces the cost becomes 12 while the
// carton stays at 120. Typing the cost turns the direction round, 5 × 10 = 50.
test('carton price and cost follow each other through the carton quantity', () => {
  openForm();
  fill('carton_quantity', '12');
  expect(shown('carton_price', 'cost_price')).toEqual(['', '']);
  fill('carton_price', '120');
  expect(shown('cost_price')).toEqual(['10']);
  fill('carton_quantity', '10');
  expect(shown('cost_price')).toEqual(['12']);
  fill('cost_price', '5');
  expect(shown('carton_price')).toEqual(['50']);
  fill('carton_quantity', '0');
  expect(shown('carton_price', 'cost_price')).toEqual(['50', '5']);
});

const dollars: Partial<UsdPurchase> = {
  enabled: () => true,
  costARS: () => 500,
  link: () => true,
  formatField: () => false,
};

test('while a product is bought in dollars, their pesos count and its prices are left alone', () => {
  openForm();
  Object.assign(window, { VarnoUsdPurchase: dollars });
  fill('carton_quantity', '12');
  fill('carton_price', '120');
  expect(shown('cost_price')).toEqual(['']);
  services.updatePosCalculatedPrices();
  // Without fees and profit both prices equal the 500 pesos of the purchase, although the cost
  // field is empty.
  expect(outputs()).toEqual(['500', '500']);
});

test('on the phone a cost is kept to the cent, an amount in dollars as it is', () => {
  enterHost('VarnoAndroid/3.0');
  openForm();
  field('cost_price').value = '10,129';
  editorForm()?.dispatchEvent(new Event('posproductloaded'));
  expect([shown('cost_price'), services.getPosMoneyNumber(field('cost_price'))]).toEqual([['10,13'], 10.13]);
  Object.assign(window, { VarnoUsdPurchase: dollars });
  field('cost_price').value = '10,129';
  expect(services.getPosMoneyNumber(field('cost_price'))).toBe(10.129);
});

// A stored 0 counts as missing, like an empty text. In the last row 1300 is kept, and 30 % on it
// gives 1690.
test.each([
  // stored after-tax and suggested price; what the phone shows
  ['', '', '1.219,68', '1.590'],
  ['0', '2.000', '1.219,68', '2.000'],
  ['1.300', '0', '1.300', '1.690'],
])('a product stored with %j and %j opens on the phone with %s and %s', async (afterTax, suggested, ...expected) => {
  enterHost('VarnoAndroid/3.0');
  openForm();
  const form = editorForm();
  // The fields are set without input events, so it is the change of this mark that starts the
  // filling. The awaited frame lets the observer run.
  if (form) form.dataset.productLoaded = 'false';
  const values = { cost_price: '1.008', total_fee_percent: '21', profit_percent: '30' };
  for (const [name, value] of Object.entries(values)) field(name).value = value;
  field('after_tax_price').value = afterTax;
  field('suggested_retail_price').value = suggested;
  await nextFrame();
  expect(outputs()).toEqual([afterTax, suggested]);
  if (form) form.dataset.productLoaded = 'true';
  await nextFrame();
  expect(outputs()).toEqual(expected);
});
