/*
 * Sets up dollar purchase prices in the product editor and publishes their functions on window for
 * other scripts. Without the editor form or a place for the panel, nothing is set up at all.
 * Afterwards the form's events take over: a loaded product, a changed layout, an applied preset or
 * a reset.
 */
import { editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { conversion, currentRate, isInDollars, toCents } from './amounts';
import { beginAnew } from './anew';
import { arithmetic } from './arithmetic';
import { controls, isAndroidHost, placePanel } from './controls';
import { addEditorFields, arrange, editorRate, redraw } from './editor-fields';
import { entry, markEdited } from './entry';
import { layoutCurrency, panelIntent, panelMode, phoneMode } from './intent';
import {
  applyVerifiedBackupPesos,
  captureDraft,
  load,
  resumePrices,
  verifyBackupFirst,
  wantsDirectEditor,
  whenReady,
  whenReadyToEdit,
} from './loading';
import { followLayout, startPanel, syncPanel, takeBackPanel, watchPlace } from './panel';
import { applyTo, beforeSave, captureDeferred } from './record';
import { say } from './status';
import { switchCurrency } from './switching';
import { formatField, link, startTyping } from './typing';

/** The phone's editor has been arranged anew, perhaps for another currency. */
function layoutChosen(): void {
  followLayout();
  const { offlineDraft, offlineCreate } = editorForm()?.dataset ?? {};
  const isKeptHere = offlineDraft === 'true' || offlineCreate === 'true';
  // Drafts and new products marked on the form, and a deferred save that protects its inputs, keep
  // their currency whatever the layout wants.
  if (!isEditorOpen() || isKeptHere || window.VarnoAndroidDeferredSave?.protectsInputs()) return;
  const currency = layoutCurrency();
  // A currency named by the layout wins; the panel's intent decides where the layout names none.
  const wantsDollars = currency ? currency === 'USD' : panelIntent.enabled === true;
  if (wantsDollars === isInDollars()) return;
  if (currentRate()) {
    switchCurrency(wantsDollars);
    markEdited();
  } else {
    // Nothing can be converted without a rate, so the prices stay as they are and the rate field
    // is opened instead. Once a rate is there, useRate in typing.ts makes the awaited switch to
    // dollars.
    redraw();
    editorRate.label.hidden = false;
    editorRate.input.disabled = false;
    say('请先填写美元汇率，原比索金额已保留。');
  }
  controls.panel.hidden = isAndroidHost() && !phoneMode.isOpen;
}

/** Products that are bought in dollars, in our own programs only. */
export function start(): void {
  const form = editorForm();
  if (!form || !placePanel()) return;
  addEditorFields();
  startTyping(form);
  startPanel();
  form.addEventListener('posproductloaded', () => void load());
  form.addEventListener('poseditorlayoutchange', arrange);
  form.addEventListener('poseditorpresetapplied', layoutChosen);
  form.addEventListener('reset', () => {
    entry.entryEdited = null;
    if (!panelMode.isOn) beginAnew();
  });
  editorDialog()?.addEventListener('close', takeBackPanel);
  window.VarnoUsdPurchaseCore = arithmetic;
  window.VarnoUsdPurchase = {
    load,
    whenReady,
    whenReadyToEdit,
    wantsDirectEditor,
    enabled: isInDollars,
    // Null says the editor is in pesos; 0 says it is in dollars but no peso cost can be worked
    // out.
    costARS: () => (isInDollars() ? (toCents(conversion().costARS) ?? 0) : null),
    link,
    formatField,
    beforeSave,
    applyTo,
    captureDeferred,
    captureDraft,
    resumePrices,
    applyVerifiedBackupPesos,
    verifyBackupFirst,
  };
  if (isAndroidHost()) followLayout();
  else syncPanel();
  watchPlace();
  // The user was there first.
  if (isEditorOpen()) void load();
}
