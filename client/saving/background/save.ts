import type { PosProduct } from '../../../contract/editor';
import type { PosProductSaveReply } from '../../../contract/saving';
import { databaseChangeEvent } from '../../core/host/change-stream';
import {
  barcodeOf,
  editingKeyOf,
  editorDialog,
  editorForm,
  isEditorOpen,
  modeOf,
  setEditorStatus,
} from '../../core/navigation/product-editor';
import { isUnanswered } from '../../core/requests/error';
import { provide, services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { BackgroundSaveDraft, ProductBackgroundSave } from '../services';
import { capture, hasSameInput, putBackElements, putBackInput, seal } from './capture';
import { type Found, findSave, isCreated } from './lost-answer';
import { discardQuestion, type FailedSave, restoredText, unsavedText } from './texts';
import { drawUnsavedProducts, startUnsavedProducts } from './view';

/** An editor that waits to be shown again. */
interface UnsavedProduct {
  draft: BackgroundSaveDraft;
  /** Why its save failed; absent for an editor that made room for another product. */
  error?: unknown;
  /** What the user was told of it. */
  told?: string;
  /** Only the user brings it back. */
  manual?: boolean;
  /** Sends exactly the same again, of which the shop has this by now: for a save that nobody has answered. */
  sendAgain?: ((present: PosProduct) => Promise<unknown>) | null;
  /** The shop couldn't say either whether it has the save. */
  isUnknown?: boolean;
}

/** A close that was announced and hasn't happened yet. */
interface CloseWait {
  promise: Promise<void>;
  settle(): void;
}

interface RunningSave {
  draft: BackgroundSaveDraft;
  answer: Promise<unknown>;
}

const longestQueueWaitMs = 5000;

const running = new Map<string, RunningSave>();
/** The phone keeps these: only who opens the same product again waits until they have been tried. */
const queued = new Set<RunningSave>();
let unsaved: UnsavedProduct[] = [];
/** The failed save whose editor is on screen again. */
let current: UnsavedProduct | null = null;
/** The open editor, once another product asked for its place. */
let parked: UnsavedProduct | null = null;
let isRestoring = false;
/** The user has asked for one, and the shop is asked first whether it has it. */
let isLooking = false;
const closeWaits: CloseWait[] = [];
let lastClose: Promise<void> = Promise.resolve();

const isOfPresentScope = ({ draft }: Pick<UnsavedProduct, 'draft'>): boolean => isPresentPlace(draft.scope);
const isBlocked = (): boolean =>
  running.has(editingKeyOf(editorForm())) ||
  window.VarnoProductSaveQueueUI?.blocked(modeOf(editorForm()), barcodeOf(editorForm())) === true;

/** What the failed save in the open editor was to do. */
function failedSave(): FailedSave | null {
  if (!current || running.has(current.draft.key)) return null;
  return editorForm()?.dataset.createdBarcode ? 'details' : current.draft.mode;
}

export const holdsFailedSave = (): boolean => failedSave() !== null;
export const savesUnderWay = (): number => running.size;
export const unsavedProducts = (): number => unsaved.length + Number(holdsFailedSave());

function draw(): void {
  drawUnsavedProducts({
    isEditorOpen: isEditorOpen(),
    unsaved: unsaved.filter(isOfPresentScope).length,
    failed: failedSave(),
    running: [...running.values()].filter(isOfPresentScope).length,
    isLooking,
  });
}

function keep(entry: UnsavedProduct): void {
  unsaved.push(entry);
  draw();
}

const run: ProductBackgroundSave['run'] = (draft, execute, onSuccess, onFailure, item) => {
  const queue = window.VarnoProductSaveQueueUI;
  if (!item || !queue?.available()) return runHere(draft, execute, onSuccess, onFailure);
  const answer = queue.run(draft, execute, onSuccess, onFailure, item);
  const save = { draft, answer };
  queued.add(save);
  answer.catch(() => {}).finally(() => queued.delete(save));
  return answer;
};

async function runHere(...save: Parameters<typeof run>): Promise<void> {
  const failed = await send(...save);
  // The line is often back by now.
  if (failed) void takeIfArrived(failed);
}

/** Answers what remains of a save that failed. */
async function send(...[draft, execute, onSuccess, onFailure]: Parameters<typeof run>): Promise<UnsavedProduct | null> {
  const answer = execute();
  running.set(draft.key, { draft, answer });
  if (current?.draft.key === draft.key) current = null;
  draw();
  let result: PosProductSaveReply;
  try {
    result = await answer;
  } catch (error) {
    // Its first answer may be older than what others have saved since.
    const sendAgain = (product: PosProduct) =>
      send(draft, async () => ({ ...(await execute()), product }), onSuccess, onFailure);
    return await keepFailed(draft, error, onFailure, isUnanswered(error) && !isCreated(draft) ? sendAgain : null);
  } finally {
    running.delete(draft.key);
    draw();
    if (!isEditorOpen()) void restoreNext();
  }
  if (isPresentPlace(draft.scope)) await onSuccess(result);
  return null;
}

/** What the shop has isn't unsaved: its answer is asked for once more, and the user hears no more of it. */
async function takeIfArrived(entry: UnsavedProduct): Promise<Found> {
  if (!entry.sendAgain) return 'missing';
  const found = await findSave(entry.draft);
  const isWanted = unsaved.includes(entry) && isOfPresentScope(entry) && !running.has(entry.draft.key);
  if (typeof found === 'string' || !isWanted) return found;
  unsaved = unsaved.filter((other) => other !== entry);
  if (entry.told) window.VarnoSaveResultNotices?.dismiss(entry.told);
  void entry.sendAgain(found);
  return found;
}

async function whenSaved(barcode: string): Promise<void> {
  const answered = (saves: Iterable<RunningSave>): Promise<unknown> =>
    Promise.allSettled(
      [...saves].flatMap((save) => (save.draft.barcode === barcode && isOfPresentScope(save) ? save.answer : [])),
    );
  await answered(running.values());
  // On a bad line others may be sent before it. The product can be looked at meanwhile, and saved afterwards.
  await Promise.race([answered(queued), new Promise((done) => setTimeout(done, longestQueueWaitMs))]);
}

async function keepFailed(
  draft: BackgroundSaveDraft,
  error: unknown,
  onFailure: (error: unknown) => unknown,
  sendAgain: UnsavedProduct['sendAgain'],
): Promise<UnsavedProduct> {
  let backupFailed = false;
  try {
    await onFailure(error);
  } catch {
    backupFailed = true;
  }
  const told = unsavedText(error, backupFailed);
  const entry = { draft, error, told, sendAgain };
  keep(entry);
  console.warn('商品后台保存未完成：', error);
  services.notice(told, true);
  return entry;
}

/** Comes back later when it belongs to another account or database than the present one. */
function postpone(entry: UnsavedProduct): false {
  if (current?.draft === entry.draft) current = null;
  keep(entry);
  return false;
}

async function restoreQueuedDraft(draft: BackgroundSaveDraft, error?: unknown, manual = false): Promise<boolean> {
  const entry: UnsavedProduct = { draft, manual, ...(error === undefined ? {} : { error }) };
  if (!isOfPresentScope(entry)) return postpone(entry);
  isRestoring = true;
  try {
    if (isEditorOpen()) services.closePosProductEditor();
    await lastClose;
    await new Promise((done) => setTimeout(done));
    if (!isOfPresentScope(entry)) return postpone(entry);
    services.restoreProductDraftContext(draft.context);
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
  return isEditorOpen();
}

function showInput(draft: BackgroundSaveDraft): true {
  putBackInput(draft);
  return true;
}

function showAgain({ draft, error }: UnsavedProduct): void {
  const [dialog, form] = [editorDialog(), editorForm()];
  if (!dialog || !form) return;
  putBackElements(draft);
  services.setPosEditorDataReady(true);
  dialog.showModal();
  form.scrollTop = draft.scroll;
  const isCurrent = (): boolean => isEditorOpen() && isOfPresentScope({ draft }) && editingKeyOf(form) === draft.key;
  for (const restore of draft.restorers) restore(isCurrent);
  // What stands there was said of another product.
  setEditorStatus(error === undefined ? '' : restoredText(error, failedSave() ?? draft.mode, current?.isUnknown));
  const { focus } = draft;
  if (focus instanceof HTMLElement && focus.isConnected && !focus.matches(':disabled')) {
    focus.focus({ preventScroll: true });
  }
}

/** An editor that made room for another one comes back by itself; a failed save only when the user asks for it. */
async function restoreNext(): Promise<void> {
  // Whoever opens a product meanwhile, or looks one up, goes first.
  if (isRestoring || isEditorOpen() || state.posProductOpenPromise || state.barcodeLookupPendingRequestId) return;
  const next = unsaved.find((entry) => !('error' in entry) && !entry.manual && isOfPresentScope(entry));
  if (!next) return;
  unsaved = unsaved.filter((entry) => entry !== next);
  current = null;
  await restoreQueuedDraft(next.draft);
}

async function restoreByHand(): Promise<void> {
  const next = unsaved.find(isOfPresentScope);
  if (!next || isRestoring || isLooking) return;
  isLooking = true;
  draw();
  try {
    const found = await takeIfArrived(next);
    if (!isRestoring && unsaved.includes(next) && isOfPresentScope(next)) await bringBack(next, found === 'unknown');
  } finally {
    isLooking = false;
    draw();
  }
}

async function bringBack(next: UnsavedProduct, isUnknown: boolean): Promise<void> {
  unsaved = unsaved.filter((entry) => entry !== next);
  if (isEditorOpen()) {
    unsaved.unshift(capturedAgain(current));
    current = null;
  }
  current = 'error' in next ? { ...next, isUnknown } : null;
  if (next.told) window.VarnoSaveResultNotices?.dismiss(next.told);
  await restoreQueuedDraft(next.draft, next.error, next.manual);
}

/** An edited product is shown as the database has it: the save may have arrived, or another one before it. */
async function discardByHand(): Promise<void> {
  const discarded = current;
  if (!discarded) return;
  const { mode, barcode } = discarded.draft;
  const whatFollows = mode === 'edit' ? '，然后显示数据库里的最新资料' : '';
  const isConfirmed = await services.showVarnoConfirm(discardQuestion(mode, whatFollows));
  if (!isConfirmed || current !== discarded) return;
  current = null;
  services.closePosProductEditor();
  if (mode === 'edit') await services.openPosProductEditor(barcode);
}

function suspendForNavigation(): boolean {
  if (!isEditorOpen()) return false;
  if (isRestoring || isClosing()) throw new Error('商品编辑页正在恢复或关闭，请稍后扫码。');
  if (isBlocked()) throw new Error('这件商品正在保存，请等它保存完再扫下一件。');
  // Whoever only looked at the price would find every product of the day among the unsaved ones.
  if (!current && !services.hasTypedProductInput()) return true;
  if (parked) {
    Object.assign(parked, capturedAgain(parked));
    return true;
  }
  parked = { ...capturedAgain(current), manual: true };
  current = null;
  keep(parked);
  return true;
}

/** What the user has typed since would be lost if the earlier input were sent in its place. */
function capturedAgain(entry: UnsavedProduct | null): UnsavedProduct {
  const draft = capture();
  const isSame = entry !== null && hasSameInput(entry.draft, draft);
  return { ...entry, draft, sendAgain: isSame ? entry.sendAgain : null };
}

const isClosing = (): boolean => closeWaits.length > 0;

/** The way to the database stays until the saves that go out on it are settled; those for another way wait for that. */
function waitsOnPresentWay(): boolean {
  const queue = window.VarnoProductSaveQueueUI;
  const scope = queue?.context()?.scope;
  return (
    queue?.engine.rows().some((job) => job.state === 'sending' || (job.scope === scope && job.state !== 'confirmed')) ??
    false
  );
}

/** The editor closes on a failed save. */
function keepFailedInput(): void {
  const failed = failedSave();
  if (!current || !failed) return;
  const entry = capturedAgain(current);
  current = null;
  if (failed === 'details') {
    services.notice('商品已新建。没存上的净含量等资料，需要时打开商品再填。');
    return;
  }
  keep(entry);
  services.notice('未保存内容已保留，点击“恢复未保存商品”可继续。', true);
}

function beforeClose(): void {
  if (!isEditorOpen()) return;
  if (!isRestoring) keepFailedInput();
  let settle = (): void => {};
  const promise = new Promise<void>((done) => {
    settle = done;
  });
  closeWaits.push({ promise, settle });
  lastClose = promise;
}

function finishClose(): void {
  parked = null;
  const wait = closeWaits.shift();
  wait?.settle();
  draw();
  // A close that wasn't announced makes room for a document or for another product.
  if (!wait || isRestoring || isClosing()) return;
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
    waitForClose: () => lastClose,
    whenSaved,
    beforeClose,
    settle: () => {
      current = null;
    },
    canSave,
  };
  provide({
    productSavesUnderWay: () =>
      running.size > 0 || isClosing() || (state.posProductSavesInFlight?.size ?? 0) > 0 || waitsOnPresentWay(),
  });
  startUnsavedProducts(
    () => void restoreByHand(),
    () => void discardByHand(),
  );
  dialog.addEventListener('close', finishClose);
  new MutationObserver(draw).observe(dialog, { attributeFilter: ['open'] });
  document.addEventListener(databaseChangeEvent, draw);
  window.addEventListener('varno:catalog-connected', () => {
    for (const entry of unsaved) void takeIfArrived(entry);
  });
}
