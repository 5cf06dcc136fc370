import { editorField } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { PreparedSave, Saving } from './session';

/** The label that the phone prints while its product is still being saved. */

export type Trace = (step: string) => void;

/** Writes into the phone's log how long after the press of the printer's key each step was done. */
export function labelTrace({ action, pressedAt }: Saving): Trace {
  if (!action?.immediate) return () => {};
  return (step) => window.VarnoAndroid?.log?.(`价签 ${step} ${Math.round(performance.now() - pressedAt)}ms`);
}

/** The names of what is chosen by its code; an unchanged choice isn't among what is saved. */
function chosenNames({ category_code, subcategory_code }: PreparedSave['body']): Record<string, string> {
  const { categories = [], subcategories = [] } = state.posProductMetadata ?? {};
  const category = categories.find(({ code }) => code === category_code);
  const subcategory = subcategories.find(
    (one) => one.code === subcategory_code && (!category || one.category_code === category.code),
  );
  return {
    ...(category && { category: category.name }),
    ...(subcategory_code !== undefined && { subcategory: subcategory?.name ?? '' }),
  };
}

/** The product as the database will have it. */
function productOnLabel({ body, combined }: PreparedSave): Record<string, unknown> {
  const before = state.onlineProductDraftBase?.product;
  const { product: _product, ...details } = combined?.request.body ?? {};
  const unit = editorField('unit_code')?.value || before?.unit || '';
  return { ...before, ...details, ...body, ...chosenNames(body), unit };
}

/** `accepted` settles when the phone has kept the save: from then on the label may come out. */
export async function printWhileSaving(
  { barcode }: Saving,
  save: PreparedSave,
  accepted: Promise<unknown>,
  trace: Trace,
): Promise<void> {
  const { VarnoImmediateProductPrint: immediate } = window;
  const { request_id: saveRequestId, name } = save.body;
  const tell = (message: string) => services.notice(`“${name || barcode}”的价签：${message}`, true);
  trace('print-start');
  try {
    const label = { saveRequestId, barcode, body: productOnLabel(save), trace };
    const printed = await immediate?.start(label, accepted);
    if (printed?.problem) tell(printed.problem);
  } catch (error) {
    // What the phone didn't begin is printed once the product is stored.
    if (immediate?.has(saveRequestId)) tell(error instanceof Error ? error.message : String(error));
  }
}
