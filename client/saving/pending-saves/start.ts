/*
 * Runs the button for waiting saves and the dialog that lists them. startPendingSaves builds both,
 * keeps them in `panel` and connects the clicks; from then on renderPendingSaves draws from the
 * engine's rows and the stored drafts. A drawing may set a timer for the next one, so that what
 * depends on elapsed time changes without an event. Clicks in the dialog go through one listener,
 * which finds the job by its row and hands it to the action named on the key.
 */
import type { Id } from '../../../contract/values';
import { editorDialog } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { publishReview } from '../pending-saves-review/open';
import { messageOf } from '../queue/failures';
import type { ProductSaveJob } from '../queue/job';
import type { ProductSaveQueue } from '../queue/services';
import type { BackgroundSaveDraft, PendingProductDraft, SaveQueueContext } from '../services';
import { createActions } from './actions';
import { buttonText, countSaves } from './button-text';
import { startCreateView } from './create-view';
import { buildPendingSavesPage, type PendingSavesPage } from './dialog';
import { draftsBesideJobs, type JobAction } from './job-stages';
import { drawList } from './list';
import { openWaitingCreation, openWaitingSave } from './reopening';
import { drawRetryAll, retryAll } from './retry-all';
import { toggleNotes } from './rows';

/** What the list of waiting saves needs of the queue's entry. */
export interface WaitingSaves {
  engine: ProductSaveQueue;
  /** As the phone keeps it. */
  read(identity: string, id: Id): Promise<ProductSaveJob | null>;
  /** Editors as they stood, by the id of their save. */
  drafts: Map<Id, BackgroundSaveDraft>;
  /** Reads the jobs from the phone anew. */
  refresh(): Promise<void>;
}

interface Panel extends PendingSavesPage {
  saves: WaitingSaves;
  act: Record<JobAction, (job: ProductSaveJob) => Promise<void>>;
}

let panel: Panel | null = null;
/** Since when each job is on its way, in milliseconds. */
let sendingSince = new Map<string, number>();
let timer: ReturnType<typeof setTimeout> | undefined;
/**
 * Set while draw runs, so that a call to renderPendingSaves from within it returns at once instead
 * of recursing.
 */
let isDrawing = false;

/**
 * Drafts that can't be read are left out of this drawing; the jobs are still counted and listed.
 */
function readDrafts(jobs: readonly ProductSaveJob[], context: SaveQueueContext | null): PendingProductDraft[] {
  try {
    return draftsBesideJobs(services.pendingProductDrafts(), jobs, context);
  } catch (error) {
    console.warn('手机暂存读取失败：', messageOf(error));
    return [];
  }
}

/**
 * Reads the start that noteSending stored. A job without one gives about zero, because both sides
 * then take the present time.
 */
function sendingMs({ identity, id }: ProductSaveJob): number {
  return performance.now() - (sendingSince.get(JSON.stringify([identity, id])) ?? performance.now());
}

/**
 * Rebuilds the map from the jobs in state 'sending': one seen before keeps its first time, a new
 * one starts now, and one that has left the state drops out. A job first seen at 1000 and drawn
 * again at 4000 keeps 1000, so sendingMs gives 3000.
 */
function noteSending(jobs: readonly ProductSaveJob[]): void {
  const keys = jobs
    .filter(({ state }) => state === 'sending')
    .map(({ identity, id }) => JSON.stringify([identity, id]));
  sendingSince = new Map(keys.map((key) => [key, sendingSince.get(key) ?? performance.now()]));
}

function draw({ saves, button, dialog }: Panel): void {
  window.VarnoAndroidProductActions?.sync();
  // Each drawing cancels the timer of the one before and sets its own below if the counts ask for
  // it, so at most one is pending.
  clearTimeout(timer);
  const context = services.productSaveQueueContext();
  const jobs = saves.engine.rows();
  drawRetryAll(jobs, context);
  const drafts = readDrafts(jobs, context);
  // Has to come before countSaves, which gets sendingMs and with it the times stored here.
  noteSending(jobs);
  const counts = countSaves(jobs, drafts, context, sendingMs);
  if (counts.nextInMs !== null) timer = setTimeout(renderPendingSaves, counts.nextInMs);
  const text = buttonText(counts, context?.online === true);
  if (button.textContent !== text) button.textContent = text;
  // An empty text means that there is nothing to show: the button is hidden and the class leaves
  // the body.
  button.hidden = !text;
  document.body.classList.toggle('has-pending-saves', !button.hidden);
  button.dataset.attention = String(counts.attention > 0);
  if (dialog.open) drawList(jobs, drafts, context);
}

/** Draws the button, and the list where it is open; does nothing before the start. */
export function renderPendingSaves(): void {
  if (!panel || isDrawing) return;
  isDrawing = true;
  try {
    draw(panel);
  } finally {
    isDrawing = false;
  }
}

/**
 * Marks the key as working until the action ends. A failure of the action becomes a notice and
 * isn't passed on, which is why callers can drop the promise with void.
 */
async function press(key: HTMLButtonElement, act: () => Promise<unknown>): Promise<void> {
  setWorking(key, true);
  try {
    await act();
  } catch (error) {
    services.notice(messageOf(error), true);
  }
  setWorking(key, false);
}

/**
 * The dialog closes only after the bridge has finished. If that fails the list stays open and
 * press shows the reason; without a bridge it just closes.
 */
async function showDrafts(dialog: HTMLDialogElement): Promise<void> {
  await window.LumatraAppBridge?.openPendingProductDrafts();
  dialog.close();
}

function answerClick({ target }: MouseEvent, { saves, dialog, act }: Panel): void {
  const key = target instanceof Element ? target.closest('button') : null;
  if (!key) return;
  const { saveAction, saveNotes, saveHelp, saveClose, saveDrafts } = key.dataset;
  if (saveNotes !== undefined || saveHelp !== undefined) toggleNotes(key);
  else if (saveClose !== undefined) dialog.close();
  else if (saveDrafts !== undefined) void press(key, () => showDrafts(dialog));
  else if (key.id === 'productSaveQueueRetryAll') void retryAll(saves.engine, renderPendingSaves);
  // This is reached after the branches above too. A key outside a row has no id here, so no job is
  // found and nothing more happens. The job is looked up at each click, so a row whose job has
  // left the queue does nothing either.
  const id = key.closest<HTMLElement>('[data-save-row]')?.dataset.saveRow;
  const job = saves.engine.rows().find((row) => row.id === id);
  if (job && saveAction) void press(key, () => act[saveAction as JobAction](job));
}

/** Puts the button and the dialog into the page. */
export function startPendingSaves(saves: WaitingSaves): void {
  startCreateView();
  publishReview();
  provide({ openWaitingSave: openWaitingSave(saves), openWaitingCreation: openWaitingCreation(saves) });
  // What the editor held back may go now.
  editorDialog()?.addEventListener('close', () => void saves.engine.pump());
  const page = buildPendingSavesPage();
  const started: Panel = { ...page, saves, act: createActions(saves, page.dialog) };
  panel = started;
  page.button.addEventListener('click', () => {
    // What sent the user here would lie over the list.
    window.VarnoSaveResultNotices?.dismiss();
    // Opened before the drawing, because draw fills the list only while the dialog is open.
    page.dialog.showModal();
    renderPendingSaves();
  });
  page.dialog.addEventListener('click', (event) => answerClick(event, started));
  renderPendingSaves();
}
