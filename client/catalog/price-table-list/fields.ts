/*
 * Names the fields that a column of a list may be given and sorts them into kinds, by which the
 * reading code decides how to treat a cell. The types are derived from the label tables, so labels
 * and types can't drift apart. The satisfies clause asks for a label for each field of
 * BatchImportRow: a field added there without one here doesn't compile.
 */
import type { BatchImportRow } from '../../../contract/catalog';
import { productFieldNames as names } from '../../core/values/product-field-names';

/** What a column of the list may be, in the order in which it is offered. */
export const importFields = {
  barcode: '商品条码',
  name: names.name,
  short_name: names.short_name,
  specification: names.specification,
  category_code: '商品分类',
  unit_code: '商品单位（新增必填）',
  stock: '库存数量',
  inventory_delta: names.inventory_delta,
  cost_price: '比索成本价',
  carton_price: '比索整箱价',
  retail_price: '零售价（比索）',
  carton_quantity: names.carton_quantity,
  usd_cost: '美元成本价',
  usd_carton: '美元整箱价',
} as const satisfies { readonly [field in keyof BatchImportRow]-?: string };

export type ImportField = keyof typeof importFields;

/** What a product that the shop doesn't have yet can't do without. */
export const newProductFields = {
  barcode: '商品条码',
  name: names.name,
  category_code: '商品分类',
  specification: names.specification,
  unit_code: '商品单位',
  retail_price: names.retail_price,
} as const satisfies { readonly [field in ImportField]?: string };

export type NewProductField = keyof typeof newProductFields;

/**
 * The specification is missing here because it is read as a number: "1,5" becomes "1.5".
 */
const texts: readonly ImportField[] = ['name', 'short_name', 'category_code', 'unit_code'];
const signed: readonly ImportField[] = ['stock', 'inventory_delta'];
/**
 * Dollar and peso purchase prices exclude each other within one import.
 */
const dollars: readonly ImportField[] = ['usd_cost', 'usd_carton'];
const pesos: readonly ImportField[] = ['cost_price', 'carton_price'];

/**
 * Asks for own keys, so an inherited name such as "toString" isn't taken for a field.
 */
export const isImportField = (name: string): name is ImportField => Object.hasOwn(importFields, name);
export const isNewProductField = (name: string): name is NewProductField => Object.hasOwn(newProductFields, name);
export const isText = (field: ImportField): boolean => texts.includes(field);
export const mayBeNegative = (field: ImportField): boolean => signed.includes(field);
export const isInDollars = (field: ImportField): boolean => dollars.includes(field);
export const isPurchaseInPesos = (field: ImportField): boolean => pesos.includes(field);
/**
 * The retail price belongs to neither purchase group and may therefore stand beside either.
 */
export const isPrice = (field: ImportField): boolean =>
  isInDollars(field) || isPurchaseInPesos(field) || field === 'retail_price';
