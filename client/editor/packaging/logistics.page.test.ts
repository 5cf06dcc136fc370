/*
 * Drives the logistics panel through the page: values go into the form's fields, and the tests
 * read back the totals, the formula and the second carton quantity. The set-up inserts the panel's
 * markup before it starts the panel, because mounting looks the elements up once. Waiting for a
 * frame lets the panel's microtasks and its MutationObserver run before a result is read.
 */
import { beforeEach, expect, test } from 'vitest';
import { editorForm } from '../../core/navigation/product-editor';
import { element, nextFrame } from '../../ui/page-under-test';
import { field, fill, openForm } from '../form-under-test';
import { startLogistics } from './logistics';
import packaging from './panel.html?raw';

const result = (name: string): string => element(`[data-logistics="${name}"]`).textContent;
const formula = (): HTMLElement => element('#posLogisticsFormula');
const mirror = (): HTMLInputElement => element('#posLogisticsCartonQuantity');

function type(input: HTMLInputElement, text: string): void {
  input.value = text;
  input.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

beforeEach(() => {
  openForm();
  element('[data-pos-cell-part="packaging"]').insertAdjacentHTML('beforeend', packaging);
  startLogistics();
  const values = { carton_length_cm: 40, carton_width_cm: 30, carton_height_cm: 20, package_weight_kg: 0.25 };
  for (const [name, value] of Object.entries(values)) fill(name, String(value));
});

test('the estimate follows what is typed, and says how it was reckoned', async () => {
  fill('carton_quantity', '12');
  await nextFrame();
  expect([result('cartonVolume'), result('cartonWeight'), result('palletWeight')]).toEqual(['0,024 m³', '3 kg', '—']);
  expect(formula().hidden).toBe(true);
  fill('pallet_carton_count', '40');
  type(element('#posLogisticsPallets'), '2');
  await nextFrame();
  expect([result('totalWeight'), formula().textContent]).toEqual(['240 kg', '每箱 12 包 × 每托盘 40 箱 × 2 托盘']);
  // A loaded product sets the pallets back to 1, so 40 cartons of 3 kg give 120 kg instead of 240.
  editorForm()?.dispatchEvent(new CustomEvent('posproductloaded'));
  await nextFrame();
  expect(result('totalWeight')).toBe('120 kg');
});

test('the carton quantity is one value in two places, unless it may not be changed', async () => {
  type(mirror(), '6');
  await nextFrame();
  expect([field('carton_quantity').value, result('cartonWeight')]).toEqual(['6', '1,5 kg']);
  field('carton_quantity').readOnly = true;
  await nextFrame();
  expect(mirror().readOnly).toBe(true);
  // Typing in the mirror refreshes at once, without a frame. The locked form field wins even over
  // what was just typed, so 6 is back in both places.
  type(mirror(), '7');
  expect([field('carton_quantity').value, mirror().value]).toEqual(['6', '6']);
});

test('nothing is estimated from a product that is still on its way', async () => {
  fill('carton_quantity', '12');
  // The quantities are still in the fields; the changed data attribute alone makes the panel
  // reckon from an empty input.
  Object.assign(editorForm()?.dataset ?? {}, { productLoaded: 'false' });
  await nextFrame();
  expect([result('cartonVolume'), formula().textContent]).toEqual(['—', '商品资料载入后显示测算结果。']);
});
