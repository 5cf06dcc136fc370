/*
 * Carries a press of a save key in the open editor into the phone's queue. `save` turns away what
 * can't be kept now, captures the form as a staged edit, and lets `whileKeeping` run `keep` on it.
 * `keep` asks about a stock change, makes sure that the same product is still open, and then
 * queues the edit or discards the earlier save that it undoes. The result is true only after that,
 * and the editor is closed no sooner.
 */
import type { PosProductFields } from '../../../contract/saving';
import type { Id } from '../../../contract/values';
import { barcodeOf, editorField, editorForm } from '../../core/navigation/product-editor';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { keptOnPhone } from '../../ui/save-results/kept-on-phone';
import type { DeferredEditIntent, FieldSnapshot, StagedProductEdit } from '../queue/job';
import type { AndroidDeferredSave, EditorAction, ProductSaveQueueUI } from '../services';
import { baseWithDetails, intentOf, isEmptyEdit } from './intent';
import { canStage, isOpenStill, type StagingContext, stagingContext, whileKeeping } from './staging';
import { keptText, stockQuestion } from './texts';

/** Keeps what the user has changed in the open product, to be sent once the database can be reached. */

const arrivalMs = 1500;

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/**
 * The checked state is stored separately, because the value of a checkbox is the same whether it
 * is ticked or not. File inputs are left out.
 */
function snapshotOf(form: HTMLFormElement): FieldSnapshot[] {
  const controls = form.querySelectorAll<Control>('input:not([type="file"]), select, textarea');
  return [...controls].map((control) => ({
    name: control.name,
    id: control.id,
    value: control.value,
    checked: control instanceof HTMLInputElement && control.checked,
  }));
}

const isMarked = (button: Element | null, mark: 'printLabel' | 'continueScan'): boolean =>
  button instanceof HTMLElement && button.dataset[mark] === 'true';

function actionOf(button: Element | null): EditorAction | null {
  const action = window.VarnoAndroidProductActions?.resolve(button) ?? null;
  if (action?.blocked) throw new Error('蓝牙打印机还没准备好，请稍等，或选择不打印');
  return action;
}

/** The dollars and the suppliers add what was changed there. */
function addNeighbours(fields: Partial<PosProductFields>): Pick<DeferredEditIntent, 'purchase_baseline'> {
  // Both neighbours are handed `fields` itself. `stagedEdit` therefore calls this before
  // `intentOf`, so that what they write there becomes part of the intent.
  const { baseline } = window.VarnoUsdPurchase?.captureDeferred(fields) ?? {};
  window.VarnoSupplierDirectory?.applyTo(fields);
  return baseline === undefined ? {} : { purchase_baseline: baseline };
}

function stagedEdit(form: HTMLFormElement, context: StagingContext, button: Element | null): StagedProductEdit {
  const input = services.readProductInput(context.base);
  if (!input) throw new Error('商品编辑页已经关闭');
  // The clone keeps later changes in the editor from reaching the base that the edit will be
  // compared with.
  const base = structuredClone(baseWithDetails(context.base, input));
  const purchase = addNeighbours(input.fields);
  const action = actionOf(button);
  // Only the computer's label is asked for in the request. A Bluetooth label gives false here and
  // is carried by `editorAction`. Without a resolved action the marks on the button decide.
  const printLabel = action ? action.target === 'computer' : isMarked(button, 'printLabel');
  return {
    base,
    scope: context.scope,
    epoch: context.epoch,
    barcode: barcodeOf(form),
    name: input.fields.name || String(base.name ?? ''),
    snapshot: snapshotOf(form),
    intent: intentOf(input, base, { resourceId: context.resourceId, printLabel, purchase }),
    ...(action ? { editorAction: { target: action.target, staged: true } } : {}),
    continueScanning: action?.continueScanning ?? isMarked(button, 'continueScan'),
  };
}

/** With the database at hand most changes have arrived before anybody could read that they are waiting. */
function tellWaiting({ engine }: ProductSaveQueueUI, id: Id, edit: StagedProductEdit): void {
  const job = engine.rows().find((row) => row.id === id);
  // A refusal is told when it comes.
  if (job && job.state !== 'failed' && job.state !== 'confirmed') services.notice(keptText(edit));
}

async function enqueue(queue: ProductSaveQueueUI, edit: StagedProductEdit): Promise<void> {
  // Read before the wait, so the choice of notice follows the connection at the time of the press.
  // Online, the notice is held back for 1500 ms and dropped if the job has been confirmed, has
  // failed or is gone by then.
  const isOnline = queue.context()?.online === true;
  const id = await queue.enqueueDeferred(edit);
  if (isOnline) setTimeout(() => tellWaiting(queue, id, edit), arrivalMs);
  else services.notice(keptText(edit));
}

/** Who puts everything back as it was doesn't want the earlier change sent either. */
async function takeBack({ engine }: ProductSaveQueueUI, earlier: Id): Promise<void> {
  await engine.discardEditing(earlier, (job) => services.discardQueuedProductDraftMirror(job));
  services.notice(keptOnPhone.takenBack);
}

/** False when the user wouldn't have the stock changed. */
async function keep(edit: StagedProductEdit): Promise<boolean> {
  const { inventory } = edit.intent;
  if (inventory && !(await services.showVarnoConfirm(stockQuestion(inventory)))) return false;
  // The question above can stay open for long, and the product, account or database may change
  // meanwhile. Without this test the edit could be queued after its editor was gone.
  if (!isOpenStill(edit)) throw new Error('商品、账号或数据库已经换了');
  const queue = window.VarnoProductSaveQueueUI;
  if (!queue) throw new Error('手机的待保存列表还没有准备好');
  const earlier = editorForm()?.dataset.correctedSave;
  await (earlier && isEmptyEdit(edit) ? takeBack(queue, earlier) : enqueue(queue, edit));
  // Checked again after the wait for the queue, so that another product opened meanwhile isn't
  // closed.
  if (isOpenStill(edit)) {
    // What the editor held of a failed save is kept too.
    window.VarnoProductBackgroundSave?.settle();
    services.closePosProductEditor();
    if (edit.continueScanning) services.reopenScannerAfterDeferredSave();
  }
  return true;
}

const mustLookAtPrice = (): boolean =>
  services.blockSaveForRetailEndingConfirmation(
    services.getPosMoneyNumber(editorField('retail_price')),
    services.posEditorCostForCalculation(),
  );

export const save: AndroidDeferredSave['save'] = async (button) => {
  const [form, context] = [editorForm(), stagingContext()];
  if (!form || !context || !canStage() || !services.validatePosEditorForm(form)) return false;
  if (window.VarnoProductPhoto?.busy()) {
    services.notice('商品图片还在处理，请稍等再保存', true);
    return false;
  }
  let edit: StagedProductEdit;
  try {
    edit = stagedEdit(form, context, button);
  } catch (error) {
    services.notice(`还没有保存：${errorMessage(error)}`, true);
    return false;
  }
  if (mustLookAtPrice()) return false;
  try {
    // The `await` is needed: a promise returned without it would reject outside this `try`, and
    // the user would get no notice.
    return await whileKeeping(edit, () => keep(edit));
  } catch (error) {
    services.notice(`手机未能暂存：${errorMessage(error)}；原输入仍保留。`, true);
    return false;
  }
};
