/*
 * Borrows the product editor for a queued creation. Opening checks the job, fills the form, then
 * locks it, leaves at most one save key working and registers how all of it is given back when the
 * view is left. The module-wide `view` holds what is shown: the click filter reads it, and a
 * running submission compares it with the one it started from to learn whether the user has moved
 * on. Both entry points are reached through services once startCreateView has run.
 */
import { editorDialog, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { requestedProduct } from '../pending-saves-review/compared-fields';
import type { ProductSaveJob, SaveJobState } from '../queue/job';
import type { EditorAction } from '../services';
import { fillNewProduct, knownLists } from './saved-input';

/** The editor shows a new product that waits in the queue: to be looked at, and to be sent again as it is. */

type Target = EditorAction['target'];

const saveKeys: Record<Target, string> = {
  computer: 'saveAndQueuePosProduct',
  none: 'savePrintContinueScan',
  bluetooth: 'saveBluetoothPosProduct',
};
/**
 * These stay usable while everything else is locked; lock and stopClicks both make the exception.
 */
const exits = '#cancelPosProductEditor, #closePosProductEditor';
const lockable = 'input:not([type="hidden"]), textarea, select, button';
/** In place of a target: none of the keys saves. */
const noTarget = 'nothing';

const standings: Partial<Record<SaveJobState, string>> = {
  failed: '新建失败',
  unknown: '新建结果待确认',
  editing: '新建待处理',
  sending: '正在同步新建商品',
  confirmed: '商品已建到电脑',
};

interface View {
  job: ProductSaveJob;
  form: HTMLFormElement;
  /** None for a job that the user is correcting: it is saved from the editor, not sent again. */
  saveKey: HTMLButtonElement | null;
}

let view: View | null = null;

const identityNow = (): string | undefined => services.productSaveQueueContext()?.identity;
/**
 * Looks at own keys only, so a stored word such as 'toString' is not taken for a target.
 */
const isTarget = (target: unknown): target is Target => typeof target === 'string' && Object.hasOwn(saveKeys, target);

/**
 * A target kept with the job wins. Without a valid one, a request with print_label set goes to
 * 'computer' and the others to 'none'.
 */
function targetOf(job: ProductSaveJob): Target {
  const target = job.followups.editorAction?.target;
  if (isTarget(target)) return target;
  return requestedProduct(job).print_label ? 'computer' : 'none';
}

/** Answers how to give the fields back. */
function lock(form: HTMLFormElement, saveKey: HTMLButtonElement | null): () => void {
  const undo: (() => void)[] = [];
  for (const control of form.querySelectorAll<HTMLInputElement>(lockable)) {
    // With no save key the comparison is against undefined, which matches no control, so only the
    // exits are spared.
    if (control.id === saveKey?.id || control.closest(exits)) continue;
    // Text fields become read-only and can still be focused and selected; readOnly has no effect
    // on selects, checkboxes or buttons, so those are disabled.
    const isText = control.matches('input, textarea') && !['radio', 'checkbox', 'file', 'range'].includes(control.type);
    const property = isText ? 'readOnly' : 'disabled';
    // The earlier value is kept because a control may have been locked before; giving back
    // restores that and doesn't simply unlock.
    const before = control[property];
    control[property] = true;
    // The save keys belong to the phone's bar.
    if (isText || !control.dataset.printLabel) undo.push(() => Object.assign(control, { [property]: before }));
  }
  return () => {
    for (const step of undo) step();
  };
}

/** The editor's own controls do more than fill in a field. */
function stopClicks(event: Event): void {
  const { target } = event;
  if (!(target instanceof Element) || !target.closest('button, input, select, label, [role="button"]')) return;
  if (target.closest(exits) || view?.saveKey?.contains(target)) return;
  // Runs in the capture phase on the form, so the click is stopped before it reaches the control's
  // own listeners.
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * Has to pass before the form is cleared: after that, whatever the editor held would be gone. An
 * open editor, another identity, a job that is no creation, a missing barcode and an empty request
 * each end here with a message.
 */
function checkJob(job: ProductSaveJob | null, form: HTMLFormElement | null): asserts form is HTMLFormElement {
  const dialog = editorDialog();
  if (!dialog || !form || dialog.open) throw new Error('请先关闭当前商品再查看暂存');
  if (!job || job.identity !== identityNow() || job.mode !== 'create') throw new Error('账号或商品数据库已切换');
  if (!job.barcode || Object.keys(requestedProduct(job)).length === 0) throw new Error('手机暂存的商品资料无法读取');
}

async function openQueuedProductCreate(job: ProductSaveJob): Promise<boolean> {
  const background = window.VarnoProductBackgroundSave;
  // An editor that is still closing is waited for first, since checkJob refuses one whose dialog
  // is open.
  if (background?.isClosing()) await background.waitForClose();
  const form = editorForm();
  checkJob(job, form);
  const lists = knownLists();
  services.clearForNewProduct(job.barcode);
  const details = window.VarnoProductEditorDetails;
  details?.enableNewProductControls();
  details?.enableNewProductNetContent();
  fillNewProduct(form, job, lists);
  // Comes after the filling and before showModal, so the user never meets the fields unlocked.
  borrowEditor(form, job);
  setEditorStatus(`${standings[job.state] ?? '新建待同步'}。当前显示手机暂存的商品资料。`);
  editorDialog()?.showModal();
  services.resetPosEditorStartPosition();
  document.querySelector<HTMLElement>('#closePosProductEditor')?.focus({ preventScroll: true });
  return true;
}

function borrowEditor(form: HTMLFormElement, job: ProductSaveJob): void {
  // A job in 'editing' gets 'nothing', which is no target; its save key is therefore null and
  // submitQueuedProductCreate returns at once.
  const target = job.state === 'editing' ? noTarget : targetOf(job);
  const saveKey = isTarget(target) ? document.querySelector<HTMLButtonElement>(`#${saveKeys[target]}`) : null;
  view = { job, form, saveKey };
  Object.assign(form.dataset, { queuedCreatePreview: 'true', queuedCreateTarget: target });
  const unlock = lock(form, saveKey);
  form.addEventListener('click', stopClicks, true);
  // Undoes the borrowing. The save key was left out by lock, so `unlock` knows nothing of it and
  // it has to be disabled by itself.
  services.onLeavingEditorView(() => {
    view = null;
    for (const mark of ['queuedCreatePreview', 'queuedCreateTarget', 'queuedCreateSaving']) delete form.dataset[mark];
    form.removeEventListener('click', stopClicks, true);
    if (saveKey) saveKey.disabled = true;
    unlock();
    window.VarnoAndroidProductActions?.sync();
  });
  if (saveKey) saveKey.disabled = false;
  window.VarnoAndroidProductActions?.sync();
}

async function submitQueuedProductCreate(button: Element | null): Promise<void> {
  const shown = view;
  // Ignores other buttons, and a second press while the first is still under way.
  if (!shown?.saveKey || button !== shown.saveKey || shown.form.dataset.queuedCreateSaving) return;
  shown.form.dataset.queuedCreateSaving = 'true';
  window.VarnoAndroidProductActions?.sync();
  try {
    await sendAgain(shown);
  } finally {
    // If another view has been opened meanwhile, the mark on the form is no longer this
    // submission's to remove.
    if (view === shown) {
      delete shown.form.dataset.queuedCreateSaving;
      window.VarnoAndroidProductActions?.sync();
    }
  }
}

async function sendAgain(shown: View): Promise<void> {
  const { id, identity } = shown.job;
  if (identityNow() !== identity) throw new Error('账号或商品数据库已切换，原保存仍保留');
  const engine = window.VarnoProductSaveQueueUI?.engine;
  if (!engine) throw new Error('待同步商品尚未准备好，请重新打开');
  const rowNow = () => engine.rows().find((row) => row.id === id && row.identity === identity);
  const row = rowNow();
  if (!row) throw new Error('待同步列表已更新，请返回商品页重新查询');
  // Saved already, perhaps while the editor stood open: nothing is sent again.
  if (row.state === 'confirmed') {
    services.closePosProductEditor();
    services.notice('这件商品已经保存');
    return;
  }
  const outcome = await engine.retry(id);
  // The user left or switched accounts during the retry, so neither closing the editor nor an
  // error would concern what he sees now.
  if (view !== shown || identityNow() !== identity) return;
  const left = rowNow();
  // A failure counts only while the row still waits. If it is gone or confirmed by now, the editor
  // closes as after a success.
  if (!outcome.ok && left && left.state !== 'confirmed') {
    throw outcome.error ?? new Error(left.error || '商品仍在待同步列表，请稍后重试');
  }
  services.closePosProductEditor();
}

export function startCreateView(): void {
  provide({ openQueuedProductCreate, submitQueuedProductCreate });
}
