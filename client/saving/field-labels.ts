/*
 * Gives a product field its label for display, and the field's own name when no label is listed.
 */
import { productFieldNames } from '../core/values/product-field-names';

const labels: Readonly<Record<string, string | undefined>> = productFieldNames;

export const offlineProductFieldLabel = (field: string): string => labels[field] ?? field;

/** Where the codes themselves are shown. */
export const codeLabels = {
  category_code: '大分类代码',
  subcategory_code: '小分类代码',
  unit_code: '单位代码',
} as const;
