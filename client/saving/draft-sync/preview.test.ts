/*
 * Checks which fields of a kept draft are listed as changed and in what order, with a value that
 * can't be compared among them.
 */
import { expect, test } from 'vitest';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { offlineProductPreviewEntries } from './preview';

test('a change shows what differs, the best known fields first, and never fails', () => {
  // 'tres' is no number, so comparing it with 3 throws and safe_stock is listed; the supplier
  // equals the name nested in the base and drops out.
  const draft: OfflineProductDraft = JSON.parse(
    JSON.stringify({
      base: { retail_price: 12, safe_stock: 3, editor_supplier: { name: 'Molino' } },
      changes: {
        safe_stock: 'tres',
        editor_supplier_name: 'Molino',
        retail_price: '13',
        unknown_field: 'x',
        category_code: '02',
        expected_category_snapshot: 'a'.repeat(64),
      },
    }),
  );
  const fields = offlineProductPreviewEntries(draft).map(([field]) => field);
  expect(fields).toEqual(['unknown_field', 'retail_price', 'safe_stock', 'category_code']);
});
