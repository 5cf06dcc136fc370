/*
 * Checks hiding of editor cells against a small page that is rebuilt before each test. The tests
 * reach the code as its callers do, through the object that publishCellVisibility puts on window,
 * and then read back hidden flags, class names and the column property. Several of them call apply
 * more than once on the same page, because undoing an earlier call is part of what they check.
 */
import { beforeEach, expect, test } from 'vitest';
import { element } from '../../ui/page-under-test';
import type { ProductEditorVisibility } from '../services';
import { publishCellVisibility } from './visibility';

function visibility(): ProductEditorVisibility {
  publishCellVisibility();
  // The throw also narrows the type, since the window property may be undefined.
  if (!window.LumatraProductEditorVisibility) throw new Error('Nothing was published.');
  return window.LumatraProductEditorVisibility;
}

const cell = (name: string): HTMLElement => element(`[data-pos-field="${name}"]`);
const row = (): HTMLElement => element('#posEditorTaxRow');
const columns = (): string => row().style.getPropertyValue('--pos-visible-columns');

// Fresh markup drops the marks and classes that the previous test left on the elements. The tax
// row has three cells, the number of columns listed for it in visibility.ts, so it counts as full
// at the start.
beforeEach(() => {
  document.body.innerHTML = `
    <dialog id="posProductEditor">
      <div id="posEditorTaxRow">
        <label data-pos-field="cost_price"></label>
        <label data-pos-field="total_fee_percent"></label>
        <label data-pos-field="after_tax_price"></label>
      </div>
      <section class="pos-editor-stock-panel">
        <label data-pos-field="safe_stock"></label>
        <label data-pos-cell-part="inventory_delta"></label>
      </section>
    </dialog>`;
});

test('a stored list is cleaned to the cells that exist', () => {
  const { normalizeHiddenCells } = visibility();
  expect(normalizeHiddenCells(['name', 'nothing', 'cost_price', 'name', 7])).toEqual(['name', 'cost_price']);
  // Anything but an array counts as an empty list, even a string that is itself a valid key.
  for (const list of ['name', null, undefined, {}]) expect(normalizeHiddenCells(list)).toEqual([]);
});

test('the key of a hidden cell does nothing', () => {
  const { isShortcutHidden } = visibility();
  expect(isShortcutHidden('carton_price', ['carton_price'])).toBe(true);
  // One cell can own several shortcut keys: spec_unit covers both specification and unit_code.
  expect(isShortcutHidden('unit_code', ['spec_unit'])).toBe(true);
  expect(isShortcutHidden('carton_price', ['carton_inventory', 'carton_quantity'])).toBe(false);
});

test('the rest of a row takes the room of a hidden cell, and gives it back', () => {
  const { apply } = visibility();
  expect(apply(document, ['cost_price', 'nothing'])).toEqual(['cost_price']);
  // One of three cells is hidden, so two are left and the column property is 2. The unknown key is
  // dropped and adds no class.
  expect([cell('cost_price').hidden, row().className, columns()]).toEqual([true, 'pos-editor-grid-condensed', '2']);
  expect(element('#posProductEditor').className).toBe('pos-cell-hidden-cost_price');
  apply(document, ['cost_price', 'total_fee_percent', 'after_tax_price']);
  // With no cell left the row is empty, not condensed, and the column property is taken away.
  expect([row().className, columns()]).toEqual(['pos-editor-grid-empty', '']);
  apply(document, []);
  expect([cell('cost_price').hidden, row().className, columns()]).toEqual([false, '', '']);
  expect(apply(null, ['cost_price'])).toEqual([]);
});

test('what the editor has hidden for its own reasons stays hidden', () => {
  const { apply } = visibility();
  // Hidden without the mark that apply sets, so neither hiding nor showing the cell may touch it.
  cell('cost_price').hidden = true;
  apply(document, ['cost_price']);
  apply(document, []);
  expect(cell('cost_price').hidden).toBe(true);
});

test('the stock panel is marked by how many of its parts are left', () => {
  const { apply } = visibility();
  // A call passes the whole list, not a change to the last one, so the three calls below leave 2,
  // 1 and 0 parts shown.
  const marks = (...hidden: string[]): string => {
    apply(document, hidden);
    return element('section').className.replace('pos-editor-stock-panel', '').trim();
  };
  expect([marks(), marks('safe_stock'), marks('safe_stock', 'inventory_delta')]).toEqual([
    '',
    'pos-editor-stock-single',
    'pos-editor-stock-empty',
  ]);
});
