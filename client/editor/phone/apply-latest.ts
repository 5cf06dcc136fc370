/*
 * Moves an editor that shows the phone's copy over to the product just read from the database,
 * without losing what the user typed. applyBackupFirstLatest writes the new values, replaces the
 * bases in the shared state, waits for the details to open, and then lays the typed values over
 * them again. Because another product may be opened during a wait, it asks isCurrent after each
 * one and stops if the answer is no. Only at the end does openForChanges mark the data as ready
 * and start the photo and the price history.
 */
import { editorDialog, editorField, editorForm } from '../../core/navigation/product-editor';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { fillPosProductSelects } from '../choices/fill-selects';
import { announceProduct, showPosProductFacts, writeProduct } from '../opening/fill-form';
import { setPosEditorDataReady } from '../opening/modes';
import { holdShownProduct } from '../opening/turn-to-product';
import { rememberNewerInput } from '../opening/typed-input';
import type { UnverifiedDetails } from '../services';
import { holdCursor } from './cursor-place';
import { captureBackupFirstInputs, restoreBackupFirstInputs } from './inputs';
import type { ApplyLatestOptions, EditorInputs, LatestProduct } from './latest-rules';

/** Puts what the database says in the place of the phone's copy, under what the user has typed meanwhile. */

/** Over this way the database tells only the stock: beside the record the copy's own values stay. */
function copiedDetails({ details }: LatestProduct): UnverifiedDetails | null {
  const copied = state.offlineProductBase;
  // With full details, or without a copy, there is nothing to carry over, and the null also skips
  // the later restoring.
  if (!details.inventory_only || !copied) return null;
  const { editor_supplier_name = '', net_quantity, net_unit, chinese_name = '' } = copied;
  return {
    editor_supplier_name,
    net_quantity: String(net_quantity ?? ''),
    net_unit: net_unit ?? '',
    ...('legacy_note' in copied ? {} : { chinese_name }),
  };
}

/**
 * If the user typed one of these, the carton prices have to be reckoned again after his input is
 * back.
 */
const pricesComeFrom = ['cost_price', 'total_fee_percent', 'profit_percent'];

function writeLatest(form: HTMLFormElement, { metadata, snapshot }: LatestProduct, kept: EditorInputs): void {
  // This overwrites typed fields as well; they get their text back later, from kept.
  writeProduct(form, snapshot);
  window.VarnoUsdPurchase?.applyVerifiedBackupPesos(snapshot, kept);
  const { category_code = '', unit_code = '', subcategory_code = '' } = snapshot;
  fillPosProductSelects(metadata, category_code, unit_code, subcategory_code);
  showPosProductFacts(snapshot);
}

/** From here on the editor is one of the database's product. */
function takeOver(form: HTMLFormElement, { product, metadata, snapshot }: LatestProduct): void {
  Object.assign(state, {
    posProductMetadata: metadata,
    posProductMetadataKey: services.posProductMetadataCacheKey(),
    posProductMetadataSavedAt: Date.now(),
  });
  const { barcode, updated_at } = product;
  // Fields that the snapshot lacks keep the copy's value, and the product's own barcode wins over
  // both.
  state.offlineProductBase = { ...state.offlineProductBase, ...snapshot, barcode };
  // Resource, account and barcode go with the product so that a failed save can be checked against
  // them before it is kept on the phone.
  state.onlineProductDraftBase = {
    resourceId: String(services.androidProductBackupResource()?.id ?? ''),
    accountId: String(currentUser()?.id ?? ''),
    barcode,
    product: { ...snapshot },
  };
  const version = editorField('expected_updated_at');
  if (version) version.value = updated_at;
  for (const element of [form, editorDialog()]) delete element?.dataset.offlineDraft;
}

/**
 * Gives back the form's inputs as they were before the user's own were laid over them, or null
 * when there is no form or the product is no longer current.
 */
export async function applyBackupFirstLatest(
  latest: LatestProduct,
  kept: EditorInputs,
  { same = false, isCurrent }: ApplyLatestOptions,
): Promise<EditorInputs | null> {
  const form = editorForm();
  if (!form || !isCurrent()) return null;
  const { product, snapshot } = latest;
  // Must be taken before takeOver, which merges the database's snapshot into the copy that this
  // reads.
  const onScreen = copiedDetails(latest);
  const isLegacy = 'legacy_note' in product;
  const putCursorBack = holdCursor();
  // When nothing differs the fields aren't rewritten; just the name fields are set for the kind of
  // record.
  if (same) services.setPosLegacyNameFields(form, isLegacy);
  else writeLatest(form, latest, kept);
  takeOver(form, latest);
  const isShown = holdShownProduct(form, product.barcode);
  const options = { strict: true, prefetched: latest.details, backupDisplay: onScreen };
  // Noted before the details open, because opening closes them; they are opened again before the
  // wait, so a field in use isn't hidden meanwhile.
  const folds = form.querySelectorAll<HTMLDetailsElement>('details[open]');
  const opening = window.VarnoProductEditorDetails?.open({ ...product, ...snapshot }, isShown, options);
  // It begins with closed folds, and the user may be typing in one.
  for (const fold of folds) fold.open = true;
  await opening;
  if (!isCurrent()) return null;

  window.VarnoSimilarCode?.loadVerifiedProduct(product, kept);
  if (onScreen) restoreBackupFirstInputs({ ...onScreen, net_quantity: storedDecimal(onScreen.net_quantity) });
  rememberNewerInput();
  // Captured between the two restores: the copy's details belong to the verified state, but the
  // user's typing must not get into it.
  const verified = captureBackupFirstInputs();
  restoreBackupFirstInputs(kept);
  // By now the carton may hold another number of pieces.
  if (pricesComeFrom.some((name) => name in kept)) services.updatePosCartonPrices('carton_quantity');
  const isTyped = (name: string): boolean => same || name in kept;
  // Done before the next wait, while the cursor can still be put back directly after the writing.
  putCursorBack(isTyped);
  await window.VarnoUsdPurchase?.verifyBackupFirst(kept);
  if (!isCurrent()) return null;
  openForChanges(form, latest, isTyped);
  return verified;
}

/**
 * Runs last, when the values are complete. The cursor is held once more, because the steps here
 * may touch the fields again.
 */
function openForChanges(form: HTMLFormElement, { product }: LatestProduct, isTyped: (name: string) => boolean): void {
  const putCursorBack = holdCursor();
  setPosEditorDataReady(true);
  services.updateSecondRetailPermission();
  services.updatePosRetailPriceWarning();
  const isShown = holdShownProduct(form, product.barcode);
  window.VarnoProductPhoto?.open(product, isShown);
  window.VarnoProductPriceHistory?.open(product.barcode, isShown);
  announceProduct(form);
  form.dispatchEvent(new CustomEvent('posproductverified', { bubbles: true }));
  putCursorBack(isTyped);
}
