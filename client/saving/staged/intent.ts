/*
 * Reduces an editor's full input to a DeferredEditIntent that holds the differences from a base
 * product. Main fields, details and stock are compared separately, and intentOf joins the results;
 * a typed value whose old value is unknown is listed as unverified or, for the Chinese name,
 * refused. baseWithDetails can complete the base beforehand, and isEmptyEdit tells afterwards
 * whether the result holds anything worth keeping.
 */
import type { PosProduct } from '../../../contract/editor';
import type { EditorDetailFields, PosProductFields } from '../../../contract/saving';
import type { Id } from '../../../contract/values';
import { isMissing } from '../../core/values/missing-value';
import type { ProductInput } from '../../editor/services';
import { categoryBinding } from '../field-values';
import type { DeferredEditIntent, StagedProductEdit } from '../queue/job';
import { equal } from './equality';

/** What the user has changed: only that is kept, so that everything else may go on changing in the shop. */

/** The product as the editor was filled with it. */
export type StagedBase = Partial<PosProduct> & {
  editor_supplier_name?: string;
  net_quantity?: unknown;
  net_unit?: unknown;
};

/** Their makers add them only when something was changed. */
const alwaysChanges = ['purchase', 'supplier_selection', 'supplier_changes'];
/**
 * Maps each code field to the field with the id of the chosen entry, which travels with it.
 */
const choices = { category_code: 'expected_category_id', subcategory_code: 'expected_subcategory_id' } as const;

const valueIn = (record: object, field: string): unknown => Reflect.get(record, field);

function changesOf(fields: Partial<PosProductFields>, base: StagedBase) {
  // The expected ids are taken out because they accompany a choice and are not compared
  // themselves; addChosenCategory puts them back where needed.
  const { expected_category_id: _category, expected_subcategory_id: _subcategory, ...compared } = fields;
  const changes: Partial<PosProductFields> = {};
  const unverified: string[] = [];
  for (const [field, value] of Object.entries(compared)) {
    // Undefined means that the old value was never read, so a typed value can't be called a change
    // and goes to unverified; an empty one is dropped. A null in the base is known and is compared
    // normally.
    const before = valueIn(base, field);
    if (alwaysChanges.includes(field)) Reflect.set(changes, field, value);
    else if (before === undefined) unverified.push(...(!isMissing(value) ? [field] : []));
    else if (!equal(field, before, value)) Reflect.set(changes, field, value);
  }
  // Has to follow the loop, since it looks at which codes ended up in changes.
  addChosenCategory(fields, changes);
  return { changes, unverified };
}

function addChosenCategory(fields: Partial<PosProductFields>, changes: Partial<PosProductFields>): void {
  // Below another category the same code is another choice.
  const { subcategory_code } = fields;
  // Going from 01/02 to 03/02 leaves the subcategory code equal, so the loop skips it; it is added
  // here to keep the pair together.
  if (changes.category_code !== undefined && subcategory_code !== undefined)
    Object.assign(changes, { subcategory_code });
  for (const [code, id] of Object.entries(choices)) {
    const chosen = valueIn(fields, id);
    // An id goes along only if its code is being changed and an entry was really chosen.
    if (code in changes && chosen) Reflect.set(changes, id, chosen);
  }
}

function extensionsOf({ details }: ProductInput, base: StagedBase): EditorDetailFields {
  // A detail that the input doesn't carry is no change, even if the base has a value for it.
  const isChanged = (field: keyof typeof details): boolean =>
    field in details && !equal(field, details[field], valueIn(base, field));
  const extensions: EditorDetailFields = {};
  if (isChanged('chinese_name')) {
    // Without the old name nobody could tell later whether this edit overwrites someone else's.
    if (base.chinese_name === undefined) throw new Error('原来的中文商品名还没有读到，请联网后再改');
    extensions.chinese_name = details.chinese_name ?? '';
  }
  if (isChanged('editor_supplier_name')) {
    const name = details.editor_supplier_name;
    // An emptied name becomes null, which removes the supplier, while leaving the key out means no
    // change.
    extensions.supplier = name ? { source: 'CUSTOM', name } : null;
  }
  // Quantity and unit go as a pair: changing g to kg sends the quantity again too, so 500 is never
  // left with the wrong unit.
  if (isChanged('net_quantity') || isChanged('net_unit')) {
    const { net_quantity, net_unit } = details;
    // Normalises the writing, so '500.00' is sent as '500'.
    extensions.net_quantity = net_quantity ? String(Number(net_quantity)) : null;
    extensions.net_unit = net_unit || null;
  }
  return extensions;
}

function inventoryOf(
  { stock: { change, reason } }: ProductInput,
  { stock }: StagedBase,
): DeferredEditIntent['inventory'] {
  // Null stands for an amount that can't be used and must not pass for 0, which means no stock
  // change.
  if (change === null) throw new Error('请检查库存增减数量');
  if (change === 0) return null;
  // With a stock of 8, a change of -9 gives -1 and sets confirm_negative, while -8 gives 0 and
  // doesn't. An unknown stock leaves it false.
  const isKnown = !isMissing(stock);
  return {
    delta: String(change),
    expected_stock: isKnown ? String(stock) : null,
    reason: reason || '未填写',
    confirm_negative: isKnown && Number(stock) + change < 0,
  };
}

/** What the database has said of the details counts where the editor was filled without them. */
export function baseWithDetails(base: StagedBase, { stored }: ProductInput): StagedBase {
  // An undefined value would overwrite the stored one in the spread, so it is dropped first; null
  // and '' stay and win over what is stored.
  const given = Object.entries(base).filter(([, value]) => value !== undefined);
  return { ...stored, ...Object.fromEntries(given) };
}

interface IntentOptions {
  resourceId: Id;
  printLabel: boolean;
  purchase: Pick<DeferredEditIntent, 'purchase_baseline'>;
}

/** Throws with what the user must correct first. */
export function intentOf(input: ProductInput, base: StagedBase, options: IntentOptions): DeferredEditIntent {
  const { changes, unverified } = changesOf(input.fields, base);
  // Takes the reduced changes, not the whole input, so a category that stayed the same doesn't
  // count as chosen.
  const binding = categoryBinding(changes, input.categories);
  return {
    resourceId: options.resourceId,
    changes,
    extensions: extensionsOf(input, base),
    inventory: inventoryOf(input, base),
    printLabel: options.printLabel,
    unverified,
    ...(Object.keys(binding).length > 0 ? { category_binding: binding } : {}),
    ...options.purchase,
  };
}

/** It would neither change the product nor print its label. */
export function isEmptyEdit({ intent, editorAction }: Pick<StagedProductEdit, 'intent' | 'editorAction'>): boolean {
  // Unverified fields count as content: an edit with nothing else still holds input that the user
  // typed. A category binding or purchase baseline alone doesn't.
  const { changes, extensions, inventory, printLabel, unverified } = intent;
  const isLabelWanted = printLabel || (editorAction?.target ?? 'none') !== 'none';
  return (
    !inventory && !isLabelWanted && [changes, extensions, unverified].every((part) => Object.keys(part).length === 0)
  );
}
