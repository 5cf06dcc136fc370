/*
 * Turns one press of a save key into a PreparedSave, or into null when the save ends early. The
 * body is read and checked first; then the editor is captured, the neighbours add their fields, a
 * combined save is confirmed, and last the id is fixed and the draft sealed. The steps that wait
 * are followed by a look at isCurrent, since the editor may show another product by then. Once a
 * combined save exists, an early end has to release it.
 */
import { setEditorStatus } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { productPlace } from '../../core/sessions/product-place';
import { isBarcode } from '../../core/values/barcode';
import { newSaveId } from '../../core/values/new-save-id';
import type { PreparedEditorSave } from '../services';
import { addFirstStock, FirstStockError, finishBody, type ProductBody, productBodyOf } from './body';
import { markOfSave } from './id';
import { type CreatedFollowUps, messageOf, type PreparedSave, refuseSave, type Saving } from './session';

/** Puts together what a save sends, and captures the editor for the case that it fails. */

/** Null when the save ends here; the user knows why. */
async function bodyOfSave(saving: Saving): Promise<ProductBody | null> {
  const { form, isCreate, barcode, printLabel } = saving;
  if (!isBarcode(barcode)) {
    refuseSave('商品条码必须是 1 到 32 位数字');
    return null;
  }
  try {
    const body = productBodyOf(form, { isCreate, barcode, printLabel });
    const cost = services.posEditorCostForCalculation();
    if (services.blockSaveForRetailEndingConfirmation(body.retail_price ?? null, cost)) return null;
    if (isCreate && !(await addFirstStock(body))) return null;
    finishBody(form, body, isCreate);
    return body;
  } catch (error) {
    // This error goes to the status line alone; refuseSave would raise a notice as well.
    if (error instanceof FirstStockError) setEditorStatus(error.message);
    else refuseSave(messageOf(error));
    return null;
  }
}

/** The suppliers, the dollars and the linked prices add what they have; each may refuse. */
function addNeighbours(body: ProductBody): void {
  window.VarnoUsdPurchase?.applyTo(body);
  window.VarnoSupplierDirectory?.applyTo(body);
  window.VarnoSimilarCode?.applyTo(body);
  // Thrown rather than refused here: the catch in prepareSave puts its own words in front of the
  // message and shows it.
  if (window.VarnoProductPhoto?.busy()) throw new Error('商品图片还在处理，请稍等再保存');
}

/**
 * Null for a product that isn't new, or where the details part isn't on the page. A retry after a
 * half-finished creation calls it again, to read the input afresh.
 */
export function followUpsOf({ isCreate }: Saving): CreatedFollowUps | null {
  const details = window.VarnoProductEditorDetails;
  if (!isCreate || !details) return null;
  return { netContent: details.newNetContentInput(), savePhoto: details.captureCreatedImageSave?.() ?? null };
}

function combinedSaveOf({ isCreate }: Saving, body: ProductBody): PreparedEditorSave | null {
  if (isCreate) return null;
  // Object.assign writes into body itself, so a plain save carries expected_updated_at too, as
  // null where the form gave none.
  const changes = Object.assign(body, { expected_updated_at: body.expected_updated_at ?? null });
  return window.VarnoProductEditorDetails?.prepare(changes) ?? null;
}

export async function prepareSave(saving: Saving): Promise<PreparedSave | null> {
  const background = window.VarnoProductBackgroundSave;
  const body = await bodyOfSave(saving);
  if (!body || !saving.isCurrent()) return null;
  if (!background) {
    refuseSave('页面还没有准备好保存，请刷新页面后再试');
    return null;
  }
  const draft = background.capture();
  let combined: PreparedEditorSave | null = null;
  try {
    addNeighbours(body);
    combined = combinedSaveOf(saving, body);
    if (combined && !(await combined.confirm())) {
      // A declined confirmation is released without markFailed, unlike the other ends below.
      combined.release();
      return null;
    }
    if (!saving.isCurrent()) {
      combined?.markFailed();
      combined?.release();
      return null;
    }
    const followUps = followUpsOf(saving);
    // The id comes after addNeighbours, so that the fingerprint covers what they added, and before
    // seal, so that the form already holds it.
    const requestId = idOfSave(saving, body, combined);
    background.seal(draft);
    return { body: { ...body, request_id: requestId }, combined, followUps, draft, ...similarCodeOf(saving, body) };
  } catch (error) {
    combined?.markFailed();
    combined?.release();
    refuseSave(`商品还没保存：${messageOf(error)}`);
    return null;
  }
}

/** The form keeps the id, and with it the captured editor: a save that is tried again is the same save. */
function idOfSave({ form, scope, mode, barcode }: Saving, body: ProductBody, combined: PreparedEditorSave | null) {
  // The id inside the combined request is blanked for the comparison: one that changed between two
  // presses would make equal input look like another save.
  const details = combined && { ...combined.request.body, request_id: '' };
  const { singleRequestId: requestId, saveFingerprint: fingerprint } = form.dataset;
  const before = { ...(requestId ? { requestId } : {}), ...(fingerprint ? { fingerprint } : {}) };
  const mark = markOfSave({ place: productPlace(scope), mode, barcode, body, details }, before, newSaveId);
  // An id that the combined save already has wins over the mark. Whichever is taken is kept on the
  // form and handed to the combined save, so that both go by the same one.
  const id = combined?.requestId || mark.requestId;
  form.dataset.singleRequestId = id;
  form.dataset.saveFingerprint = mark.fingerprint;
  combined?.sendAs(id);
  return id;
}

function similarCodeOf({ form, isCreate }: Saving, body: ProductBody): { similarCode: string; usageScope: string } {
  const typed = form.querySelector<HTMLInputElement>('[name="similar_code"]')?.value ?? '';
  // An empty similar_code in the body still wins over the typed one; the field counts only when
  // the body has none.
  return {
    similarCode: isCreate ? '' : (body.similar_code ?? typed).trim(),
    usageScope: window.VarnoSimilarCode?.usageScope() ?? '',
  };
}
