import type { PosProductMetadata } from '../../../contract/editor';
import { isRecord } from '../json-record';

/** Whether a kept record has all the lists that a product is edited with. */
export const isProductMetadata = (value: unknown): value is PosProductMetadata =>
  isRecord(value) && [value.categories, value.units, value.subcategories].every(Array.isArray);
