/*
 * Turns the dialog's inputs into the two parts of a preview request: the field changes and the
 * price rule. Empty fields are left out of the changes, so a key that is present means that the
 * products are to change. Reading stops at the first error, marks its input and moves the cursor
 * there, and the error goes on to the caller with its message. The readers thus have effects on
 * the page and belong to a deliberate step, not to each keystroke.
 */
import type { BatchFieldChanges, BatchPriceRule } from '../../../contract/catalog';
import { productForms } from '../../../contract/editor';
import { clearChoice } from '../batch-changes-choices/choices';
import {
  type BatchField,
  type BatchPriceField,
  batchFieldLabels,
  batchFields,
  batchFieldText,
  batchInput,
  batchPriceInput,
  batchUnitInput,
} from '../batch-changes-choices/dialog-fields';
import { chosenSupplier } from '../batch-changes-choices/suppliers';
import { resolveBatchUnit } from '../batch-changes-choices/unit-field';
import { batch } from '../batch-changes-state/workspace';
import { parseBatchDecimal } from './decimals';
import { isBatchNumberField, readBatchNumber } from './field-numbers';
import { basisField, batchPriceMethod, batchRetailRounding } from './price-rule';

/** What was filled in, as the request for a preview says it. The first thing that isn't right throws its message. */

/** The cursor goes to the field at fault, which stays marked until its text changes. */
function checked<Value>(input: HTMLElement | null, read: () => Value): Value {
  // The error is thrown again after marking, so the caller still has to handle it.
  try {
    return read();
  } catch (error) {
    if (input) input.ariaInvalid = 'true';
    input?.focus();
    throw error;
  }
}

/**
 * Called only for fields with text, so an empty string set here is always a deliberate clearing.
 */
function takeField(changes: BatchFieldChanges, key: BatchField): void {
  const text = batchInput(key)?.value.trim() ?? '';
  if (isBatchNumberField(key)) {
    changes[key] = readBatchNumber(key, text);
    return;
  }
  switch (key) {
    case 'similar_code':
    case 'unit_code':
    case 'category_code':
      changes[key] = text;
      break;
    case 'subcategory_code':
      // The choice to clear is a value of its own, since an empty input already means no change;
      // the request says it as an empty string.
      changes[key] = text === clearChoice ? '' : text;
      break;
    case 'product_form': {
      const form = productForms.find((each) => each === text);
      // A text that is none of the known forms is left out without an error.
      if (form) changes[key] = form;
      break;
    }
    case 'supplier_selection':
      changes[key] = chosenSupplier();
      break;
  }
}

export function readBatchChanges(): BatchFieldChanges {
  // Has to run before the loop, so that a typed unit is settled by the time unit_code is read.
  checked(batchUnitInput(), () => resolveBatchUnit(true));
  const changes: BatchFieldChanges = {};
  // The order of this list decides which of several faults is told first.
  for (const key of batchFields) {
    if (batchFieldText(key)) checked(batchInput(key), () => takeField(changes, key));
  }
  // A subcategory belongs to its category: the new one has none of that name.
  if (changes.category_code !== undefined) changes.subcategory_code ??= '';
  return changes;
}

function readPrice(key: BatchPriceField): string | null {
  return checked(batchPriceInput(key), () => {
    try {
      return parseBatchDecimal(batchFieldText(key));
    } catch (error) {
      // The parser's message doesn't name the field, so its label goes before it: 零售价：请输入有效数值.
      throw new Error(`${batchFieldLabels[key]}：${error instanceof Error ? error.message : ''}`);
    }
  });
}

/**
 * Only the purchase price typed last is sent; the one that follows from it is not.
 */
export function readBatchRule(): BatchPriceRule {
  const mode = batchPriceMethod();
  const typedPrice = basisField();
  // Null without a basis and also when the field was emptied again. The basis below is then sent
  // as null, although the batch state still remembers it.
  const linked = typedPrice && readPrice(typedPrice);
  const retail = readPrice('retail_price');
  const isRounded = mode !== 'fixed' && retail !== null;
  return {
    mode,
    basis: linked === null ? null : batch.basis,
    linked_value: linked,
    retail_value: retail,
    retail_rounding: isRounded ? batchRetailRounding() : 'none',
  };
}
