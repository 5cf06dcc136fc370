/*
 * Runs printWhileSaving with a stubbed printer against two categories held in the state, and looks
 * at the names that reach start in the label's body.
 */
import { expect, test, vi } from 'vitest';
import { state } from '../../core/state';
import { printWhileSaving } from './label-while-saving';
import type { PreparedSave, Saving } from './session';

test('the label names the subcategory of the chosen category, where another has one with the same code', async () => {
  const categories = [
    { code: '1', name: '饮料' },
    { code: '2', name: '酒' },
  ];
  // Both subcategories have the code 1. Matched by code alone, the first one, 汽水, would be found,
  // although the save names category 2.
  const subcategories = [
    { code: '1', name: '汽水', category_code: '1' },
    { code: '1', name: '红酒', category_code: '2' },
  ];
  Object.assign(state, { posProductMetadata: { categories, subcategories } });
  const start = vi.fn(async () => ({}));
  vi.stubGlobal('VarnoImmediateProductPrint', { start });
  const save = { body: { request_id: 'save', category_code: '2', subcategory_code: '1' } } as unknown as PreparedSave;
  // The empty reply of start carries no problem, so no notice is asked for.
  await printWhileSaving({ barcode: '77900011' } as Saving, save, Promise.resolve(), () => {});
  expect(start).toHaveBeenCalledWith(
    expect.objectContaining({ body: expect.objectContaining({ category: '酒', subcategory: '红酒' }) }),
    expect.anything(),
  );
});
