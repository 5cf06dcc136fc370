import { editingKeyOf, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { nextTurn } from '../../core/next-turn';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { otherShopProblem } from '../product-shop';
import { afterFailure, afterSuccess, type ClosedEditor, scanNext, showSavedProduct } from './after';
import { asStored } from './as-stored';
import { mayBeSaved } from './checks';
import { labelTrace, printWhileSaving } from './label-while-saving';
import { readNewProductInput } from './new-product-input';
import { followUpsOf, prepareSave } from './preparation';
import { readProductInput } from './product-input';
import { queueItemOf, sendFollowUps, sendProduct } from './sending';
import { beginSaving, messageOf, type PreparedSave, refuseSave, type Saving } from './session';

/** A second press for the same product does nothing until the first one's save is settled. */
async function savePosProduct(button: Element | null): Promise<unknown> {
  const form = editorForm();
  if (!form) return undefined;
  if (form.dataset.queuedCreatePreview === 'true') return services.submitQueuedProductCreate(button);
  const key = editingKeyOf(form);
  state.posProductSavesInFlight ??= new Set();
  const inFlight = state.posProductSavesInFlight;
  if (inFlight.has(key)) {
    // Opened anew while its earlier save still runs: then the user must hear why nothing happens.
    if (!state.posEditorSavePending) window.VarnoProductBackgroundSave?.canSave();
    return undefined;
  }
  inFlight.add(key);
  try {
    return await performSavePosProduct(form, button);
  } finally {
    inFlight.delete(key);
  }
}

async function performSavePosProduct(form: HTMLFormElement, button: Element | null): Promise<void> {
  // It knows what of this product still waits on the phone.
  await services.productSaveQueue();
  if (state.posEditorSavePending) {
    services.notice('上一件商品正在保存，请稍等', true);
    return;
  }
  if (window.VarnoProductBackgroundSave?.canSave() === false) return;
  const problem = otherShopProblem(form);
  if (problem) {
    refuseSave(problem);
    return;
  }
  const saving = beginSaving(form, button);
  if (form.dataset.createdBarcode) {
    await completeCreatedProduct(saving, form.dataset.createdBarcode);
    return;
  }
  if (!(await mayBeSaved(saving, button))) return;
  const save = await prepareSave(saving);
  if (save) await sendAndClose(saving, save);
}

/** The product was created, but its net content or its photo is still missing. */
async function completeCreatedProduct(saving: Saving, barcode: string): Promise<void> {
  const { form, scope } = saving;
  state.posEditorSavePending = true;
  setEditorStatus('正在保存净含量和图片…');
  try {
    const followUps = followUpsOf(saving);
    if (followUps) await sendFollowUps(barcode, followUps, scope);
    services.notice('商品已全部保存');
    // Closed meanwhile, the editor may hold the next product.
    if (!saving.isCurrent()) return;
    delete form.dataset.createdBarcode;
    window.VarnoProductBackgroundSave?.settle();
    services.closePosProductEditor();
  } catch (error) {
    const problem = `已新建，但净含量或图片还没存上：${messageOf(error)}`;
    if (saving.isCurrent()) refuseSave(`商品${problem}。可以再按一次保存，也可以直接关闭`);
    else services.notice(`商品 ${barcode} ${problem}`, true);
  } finally {
    state.posEditorSavePending = false;
    window.VarnoAndroidProductActions?.sync();
  }
}

/** The editor closes as soon as the save is in safe hands; the answer comes later. */
async function sendAndClose(saving: Saving, save: PreparedSave): Promise<void> {
  const background = window.VarnoProductBackgroundSave;
  const closed: ClosedEditor = { byThisSave: false, token: -1 };
  const trace = labelTrace(saving);
  let completion: ReturnType<NonNullable<typeof background>['run']> | undefined;
  state.posEditorSavePending = true;
  try {
    const item = await queueItemOf(saving, save);
    completion = background?.run(
      save.draft,
      () => sendProduct(saving, save),
      (reply) => afterSuccess(saving, save, reply, closed),
      (error) => afterFailure(saving, save, error),
      item,
    );
    const accepted = completion?.accepted ?? Promise.resolve();
    if (saving.action?.immediate) void printWhileSaving(saving, save, accepted, trace);
    await accepted;
    trace('accepted');
    // The label first: to close the editor takes longer than to send it.
    if (saving.action?.immediate) await nextTurn();
  } catch (error) {
    save.combined?.markFailed();
    save.combined?.release();
    if (saving.isCurrent()) setEditorStatus(`商品还没保存：${messageOf(error)}`);
    services.notice(`商品还没保存：${messageOf(error)}`, true);
    return;
  } finally {
    state.posEditorSavePending = false;
    window.VarnoAndroidProductActions?.sync();
  }
  if (saving.isCurrent()) {
    background?.settle();
    services.closePosProductEditor();
    closed.byThisSave = true;
    trace('closed');
  }
  closed.token = state.posProductLoadToken;
  if (saving.continueScanning && !saving.action && !save.similarCode) scanNext(closed, saving.scope);
  // A failure is reported by whoever keeps the save; the editor may show another product by then.
  await completion?.catch(() => {});
}

function reportPosProductSaveFailure(error: unknown): void {
  refuseSave(`商品还没保存：${messageOf(error)}`);
}

export function startSavingProducts(): void {
  provide({
    savePosProduct,
    reportPosProductSaveFailure,
    showSavedProduct,
    readProductInput,
    readNewProductInput,
    productAsStored: asStored,
  });
  for (const key of document.querySelectorAll('#posProductEditor [data-pos-save]')) {
    key.addEventListener('click', () => {
      services.savePosProduct(key).catch((error: unknown) => services.reportPosProductSaveFailure(error));
    });
  }
}
