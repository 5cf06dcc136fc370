/*
 * Lets the editor close while its product is still being saved, and brings the input back if the
 * save fails. A draft moves between a map of running saves, a list of unsaved editors and the one
 * failed save on screen; a success drops it, a failure puts it in the list. Closing is a
 * handshake: it is announced first, then the dialog's close event settles the matching promise,
 * and restoring waits for that. Editors that merely made room return by themselves, failed ones
 * when the user asks.
 */
import { databaseChangeEvent } from '../core/host/change-stream';
import { provide, services } from '../core/services';
import { isPresentPlace } from '../core/sessions/product-place';
import { state } from '../core/state';
import {
  barcodeOf,
  capture,
  editorDialog,
  editorForm,
  keyOf,
  modeOf,
  putBackElements,
  putBackInput,
  seal,
} from './background-save-capture';
import { discardQuestion, restoredText, unsavedText } from './background-save-texts';
import { drawUnsavedProducts, startUnsavedProducts } from './background-save-view';
import type { BackgroundSaveDraft, ProductBackgroundSave } from './services';

/** An editor that waits to be shown again. */
interface UnsavedProduct {
  draft: BackgroundSaveDraft;
  /** Why its save failed; absent for an editor that made room for another product. */
  error?: unknown;
  /** Only the user brings it back. */
  manual?: boolean;
}

/** A close that was announced and hasn't happened yet. */
interface CloseWait {
  promise: Promise<void>;
  settle(): void;
}

/**
 * Keyed by the draft's key, which is also how the open form is recognised as being saved.
 */
const running = new Map<string, BackgroundSaveDraft>();
let unsaved: UnsavedProduct[] = [];
/** The failed save whose editor is on screen again. */
let current: UnsavedProduct | null = null;
/** The open editor, once another product asked for its place. */
let parked: UnsavedProduct | null = null;
/**
 * Set while one draft is put back, so that the close it causes neither keeps the editor again nor
 * starts another restore.
 */
let isRestoring = false;
/**
 * Oldest first: each close event settles the earliest announcement still waiting.
 */
const closeWaits: CloseWait[] = [];
let lastClose: Promise<void> = Promise.resolve();

const isOpen = (): boolean => editorDialog()?.open === true;
/**
 * Drafts of another account or database stay in the list but are neither counted nor restored
 * until their place is the present one.
 */
const isOfPresentScope = ({ draft }: UnsavedProduct): boolean => isPresentPlace(draft.scope);
/**
 * Saves handed to the queue are not in the running map, so the queue has to be asked as well.
 */
const isBlocked = (): boolean =>
  running.has(keyOf(editorForm())) ||
  window.VarnoProductSaveQueueUI?.blocked(modeOf(editorForm()), barcodeOf(editorForm())) === true;

function draw(): void {
  drawUnsavedProducts({
    isEditorOpen: isOpen(),
    unsaved: unsaved.filter(isOfPresentScope).length,
    failed: current && !running.has(current.draft.key) ? current.draft.mode : null,
    running: [...running.values()].filter((draft) => isOfPresentScope({ draft })).length,
  });
}

function keep(entry: UnsavedProduct): void {
  unsaved.push(entry);
  draw();
}

/**
 * The queue takes a save only when there is an item for it and it is available; otherwise the save
 * runs on this page and is lost with it.
 */
const run: ProductBackgroundSave['run'] = (draft, execute, onSuccess, onFailure, item) => {
  const queue = window.VarnoProductSaveQueueUI;
  if (item && queue?.available()) return queue.run(draft, execute, onSuccess, onFailure, item);
  return runHere(draft, execute, onSuccess, onFailure);
};

async function runHere<Result>(
  draft: BackgroundSaveDraft,
  execute: () => Promise<Result>,
  onSuccess: (result: Result) => unknown,
  onFailure: (error: unknown) => unknown,
): Promise<void> {
  running.set(draft.key, draft);
  // Saving the restored draft again ends its standing as a failed one; if this attempt fails too,
  // keepFailed lists it anew.
  if (current?.draft.key === draft.key) current = null;
  draw();
  let result: Result;
  try {
    result = await execute();
  } catch (error) {
    // Awaited before the finally block drops the key, so a failed draft is already in the unsaved
    // list when it leaves the running map and leaving the page is guarded throughout.
    await keepFailed(draft, error, onFailure);
    return;
  } finally {
    running.delete(draft.key);
    draw();
    // Not awaited: the caller needn't wait for another editor to come back.
    if (!isOpen()) void restoreNext();
  }
  // After a change of account or database the result is no longer handed on, as it belongs to a
  // place that isn't shown.
  if (isPresentPlace(draft.scope)) await onSuccess(result);
}

async function keepFailed(
  draft: BackgroundSaveDraft,
  error: unknown,
  onFailure: (error: unknown) => unknown,
): Promise<void> {
  let backupFailed = false;
  try {
    // onFailure may throw, which is taken to mean that the backup failed. The draft is kept in
    // memory either way and the notice says which case it was.
    await onFailure(error);
  } catch {
    backupFailed = true;
  }
  keep({ draft, error });
  console.warn('商品后台保存未完成：', error);
  services.notice(unsavedText(error, backupFailed), true);
}

/** Comes back later when it belongs to another account or database than the present one. */
function postpone(entry: UnsavedProduct): false {
  // Compared by draft, since restoreQueuedDraft wraps the draft in a new entry of its own.
  if (current?.draft === entry.draft) current = null;
  keep(entry);
  return false;
}

async function restoreQueuedDraft(draft: BackgroundSaveDraft, error?: unknown, manual = false): Promise<boolean> {
  // The error key is left out when there is no error, because restoreNext asks whether the key
  // exists and would take even an undefined one for a failed save.
  const entry: UnsavedProduct = { draft, manual, ...(error === undefined ? {} : { error }) };
  if (!isOfPresentScope(entry)) return postpone(entry);
  isRestoring = true;
  try {
    // Closing leads through the close event, and the elements may be overwritten only after it;
    // the extra timer turn lets the handlers of that event finish.
    if (isOpen()) services.closePosProductEditor();
    await lastClose;
    await new Promise((done) => setTimeout(done));
    // Asked again because the account or database may have changed during the wait.
    if (!isOfPresentScope(entry)) return postpone(entry);
    services.restoreProductDraftContext(draft.context);
    // A draft captured before its product was loaded has no complete elements to put back, so the
    // product is opened anew and only the input is written over it.
    if (!draft.ready) return (await reopen(draft)) && isOfPresentScope(entry) ? showInput(draft) : postpone(entry);
    showAgain(entry);
    return true;
  } finally {
    isRestoring = false;
    draw();
  }
}

/** Captured before its product had been read: it is opened anew. */
async function reopen({ mode, barcode }: BackgroundSaveDraft): Promise<boolean> {
  if (mode === 'create') await services.openNewPosProduct(barcode);
  else await services.openPosProductEditor(barcode);
  return isOpen();
}

function showInput(draft: BackgroundSaveDraft): true {
  putBackInput(draft);
  return true;
}

function showAgain({ draft, error }: UnsavedProduct): void {
  const [dialog, form] = [editorDialog(), editorForm()];
  if (!dialog || !form) return;
  // Everything is written while the dialog is still closed, so the user doesn't see the previous
  // product in it.
  putBackElements(draft);
  services.setPosEditorDataReady(true);
  dialog.showModal();
  // Has to follow showModal, since a closed dialog has no layout and would ignore the position.
  form.scrollTop = draft.scroll;
  // Given to the restorers so that one still at work later can ask whether this product is on
  // screen yet.
  const isCurrent = (): boolean => isOpen() && isOfPresentScope({ draft }) && keyOf(form) === draft.key;
  for (const restore of draft.restorers) restore(isCurrent);
  const status = document.querySelector('#posEditorStatus');
  if (error !== undefined && status) status.textContent = restoredText(error, draft.mode);
  const { focus } = draft;
  // The focused element may have left the page or become disabled since the capture.
  if (focus instanceof HTMLElement && focus.isConnected && !focus.matches(':disabled')) {
    focus.focus({ preventScroll: true });
  }
}

/** An editor that made room for another one comes back by itself; a failed save only when the user asks for it. */
async function restoreNext(): Promise<void> {
  // Whoever opens a product meanwhile goes first.
  if (isRestoring || isOpen() || state.posProductOpenPromise) return;
  // Takes the earliest entry that has no error, wasn't parked by hand and belongs to the present
  // place.
  const next = unsaved.find((entry) => !('error' in entry) && !entry.manual && isOfPresentScope(entry));
  if (!next) return;
  unsaved = unsaved.filter((entry) => entry !== next);
  current = null;
  await restoreQueuedDraft(next.draft);
}

/**
 * Unlike restoreNext, this takes the first entry of the present place whatever put it there.
 */
async function restoreByHand(): Promise<void> {
  const next = unsaved.find(isOfPresentScope);
  if (!next || isRestoring) return;
  unsaved = unsaved.filter((entry) => entry !== next);
  if (isOpen()) {
    // The open editor changes places with the one asked for. If it was a failed save it keeps its
    // error; otherwise it has none and may come back by itself later.
    unsaved.unshift({ ...current, draft: capture() });
    current = null;
  }
  // Set before the restore, because postpone clears it again if the draft can't be shown after
  // all.
  current = 'error' in next ? next : null;
  await restoreQueuedDraft(next.draft, next.error, next.manual);
}

/** An edited product is shown as the database has it: the save may have arrived, or another one before it. */
async function discardByHand(): Promise<void> {
  const discarded = current;
  if (!discarded) return;
  const { mode, barcode } = discarded.draft;
  const isConfirmed = await services.showVarnoConfirm(discardQuestion(mode));
  // While the question stood, the draft may have been saved again or replaced; then there is
  // nothing left to discard.
  if (!isConfirmed || current !== discarded) return;
  // Cleared before closing, or beforeClose would put the discarded draft back in the list.
  current = null;
  services.closePosProductEditor();
  if (mode === 'edit') await services.openPosProductEditor(barcode);
}

/**
 * Returns false when no editor is open and true once its input is kept. It throws while the editor
 * is restoring, closing or being saved, so the caller must not go on to the next product then.
 */
function suspendForNavigation(): boolean {
  if (!isOpen()) return false;
  if (isRestoring || isClosing()) throw new Error('商品编辑页正在恢复或关闭，请稍后扫码。');
  if (isBlocked()) throw new Error('这件商品正在保存，请等它保存完再扫下一件。');
  const draft = capture();
  if (parked) {
    // A second request before the editor closes refreshes the entry already in the list instead of
    // adding the same product twice.
    parked.draft = draft;
    return true;
  }
  // Marked manual so that restoreNext passes it over and it doesn't jump back after the next
  // product.
  parked = { ...current, draft, manual: true };
  current = null;
  keep(parked);
  return true;
}

const isClosing = (): boolean => closeWaits.length > 0;

function beforeClose(): void {
  if (!isOpen()) return;
  // A failed save that is closed unsolved goes back to the list with its latest input. During a
  // restore, current already names the incoming draft while the outgoing editor is still open, so
  // capturing here would mix the two.
  if (current && !running.has(current.draft.key) && !isRestoring) {
    const entry = { ...current, draft: capture() };
    current = null;
    keep(entry);
    services.notice('未保存内容已保留，点击“恢复未保存商品”可继续。', true);
  }
  let settle = (): void => {};
  const promise = new Promise<void>((done) => {
    settle = done;
  });
  closeWaits.push({ promise, settle });
  // Whoever waits gets the newest announced close, not one that settled earlier.
  lastClose = promise;
}

function finishClose(): void {
  // The parked entry stays in the list; forgetting it here makes the next editor that is parked an
  // entry of its own.
  parked = null;
  const wait = closeWaits.shift();
  wait?.settle();
  draw();
  // A close that wasn't announced makes room for a document or for another product.
  if (!wait || isRestoring || isClosing()) return;
  // Put off by a turn so that those who awaited the close go first and may open or restore
  // something themselves.
  setTimeout(() => {
    if (!current) void restoreNext();
    draw();
  });
}

function canSave(): boolean {
  if (!isBlocked()) return true;
  services.notice('这件商品已有待处理保存，请先点“待处理”核对原保存。', true);
  return false;
}

export function startBackgroundSave(): void {
  const dialog = editorDialog();
  if (!dialog || !editorForm()) return;
  window.VarnoProductBackgroundSave = {
    capture,
    seal,
    run,
    restoreQueuedDraft,
    suspendForNavigation,
    isClosing,
    // A function, because lastClose is replaced at every announced close.
    waitForClose: () => lastClose,
    beforeClose,
    settle: () => {
      current = null;
    },
    canSave,
  };
  provide({
    productSavesUnderWay: () => running.size > 0 || isClosing() || (state.posProductSavesInFlight?.size ?? 0) > 0,
  });
  startUnsavedProducts(
    () => void restoreByHand(),
    () => void discardByHand(),
  );
  dialog.addEventListener('close', finishClose);
  // Opening and closing both change the open attribute, so the keys follow without being told by
  // whoever did it.
  new MutationObserver(draw).observe(dialog, { attributeFilter: ['open'] });
  document.addEventListener(databaseChangeEvent, draw);
  window.addEventListener('beforeunload', (event) => {
    // Counts the entries of other accounts and databases too, since they would be lost with the
    // page just the same.
    if (running.size > 0 || unsaved.length > 0 || current) event.preventDefault();
  });
}
