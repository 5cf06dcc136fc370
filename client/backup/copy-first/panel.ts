import { $ } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';
import { editorDialog, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { chosenIn, drawDifferences } from './differences-list';
import type { BackupFirstPhase, BackupFirstView } from './services';
import { hideSummaryStatus, showSummaryStatus } from './summary-status';
import { keptWithoutConnection, noteOf, replacedText, titleOf, waitingForCheck } from './texts';

/** Tells how far the check of the open product is, and asks where the user has to choose. */

const panel = (): HTMLElement | null => $('#backupFirstProductPanel');
const key = (): HTMLButtonElement | null => $<HTMLButtonElement>('#backupFirstProductAction');

/** What was shown last; null without a session. */
let shown: BackupFirstView | null = null;
let isBusy = false;
let choices: Record<string, string> = {};

export const shownView = (): BackupFirstView | null => shown;

/** Products that the phone has kept a change of go on being changed there, whatever the check says. */
function phaseToShow({ phase, localOnly }: BackupFirstView): BackupFirstPhase {
  return localOnly && phase !== 'blocked' ? 'local' : phase;
}

function draw(view: BackupFirstView, isPhone: boolean): void {
  const phase = phaseToShow(view);
  const isChanged = phase === 'changed';
  $('#backupFirstProductTitle')?.replaceChildren(titleOf(phase, view.partial, isPhone));
  const action = key();
  if (action) {
    action.hidden = !(isChanged || phase === 'failed' || (phase === 'ready' && view.partial));
    action.textContent = isChanged ? '确认更新' : '重新核对';
    action.disabled = isBusy;
  }
  const note = $('#backupFirstProductNote');
  if (note) note.textContent = noteOf(phase, view);
  const details = $<HTMLDetailsElement>('#backupFirstProductDetails');
  details?.toggleAttribute('hidden', !isChanged);
  if (details && isChanged && view.conflicts.length > 0) details.open = true;
  $('#backupFirstProductSummary')?.replaceChildren(`有 ${view.changes.length} 项不同`);
  const list = $('#backupFirstProductChanges');
  if (list && isChanged) drawDifferences(list, view, choices);
  else list?.replaceChildren();
}

/** What stands above the fields comes and goes: the one that the user is in stays where it is. */
function withoutMovingCursor(form: HTMLElement, change: () => void): void {
  const field = document.activeElement;
  const placeOf = (): number => (field && form.contains(field) ? field.getBoundingClientRect().top : 0);
  const before = placeOf();
  change();
  form.scrollTop += placeOf() - before;
}

/** While all is well the phone says nothing, and where it can't check, it says so where the sales would stand. */
function isQuiet(phase: BackupFirstPhase, partial: boolean, isTold: boolean): boolean {
  return phase === 'checking' || (phase === 'failed' && isTold) || (phase === 'ready' && !partial);
}

export function show(view: BackupFirstView): void {
  const [form, section] = [editorForm(), panel()];
  if (!form || !section) return;
  shown = view;
  const { phase, error, partial } = view;
  form.dataset.backupFirstPhase = phase;
  section.dataset.phase = phase;
  window.VarnoAndroidDeferredSave?.sync();
  if (phase !== 'checking') window.VarnoProductReadTiming?.capture()?.finish('先显示手机备份');
  const isPhone = hasPhoneShell();
  withoutMovingCursor(form, () => {
    const isTold = isPhone && showSummaryStatus(phase, error, act);
    draw(view, isPhone);
    section.hidden = isPhone && isQuiet(phaseToShow(view), partial, isTold);
  });
  sayBesideKeys(view);
}

/** What must be seen wherever the user is in the form. */
function sayBesideKeys(view: BackupFirstView): void {
  const { phase, replaced, stagingBlocked } = view;
  if (phase !== 'checking' && $('#posEditorStatus')?.textContent?.includes(waitingForCheck)) setEditorStatus('');
  if (phase === 'blocked' || stagingBlocked) setEditorStatus(noteOf(phase, view));
  if (phase === 'failed') keepWithoutConnection();
  if (phase === 'ready' && replaced.length > 0) setEditorStatus(replacedText(replaced));
}

/** Without any way to the database the change is one that the phone keeps. */
function keepWithoutConnection(): void {
  const mode = state.databaseConnection?.mode;
  if (mode === 'lan' || mode === 'remote') return;
  for (const element of [editorForm(), editorDialog()]) if (element) element.dataset.offlineDraft = 'true';
  setEditorStatus(keptWithoutConnection);
}

async function act(): Promise<void> {
  const session = window.VarnoBackupFirstProduct;
  if (isBusy || !shown || !session) return;
  setBusy(true);
  try {
    if (shown.phase === 'changed') {
      await session.accept(chosenIn(panel()));
    } else await session.retry();
  } catch (error) {
    services.notice(error instanceof Error ? error.message : String(error), true);
  } finally {
    setBusy(false);
  }
}

function setBusy(busy: boolean): void {
  isBusy = busy;
  const action = key();
  if (action) action.disabled = busy;
}

export function hide(): void {
  shown = null;
  choices = {};
  delete editorForm()?.dataset.backupFirstPhase;
  const section = panel();
  if (section) section.hidden = true;
  $<HTMLDetailsElement>('#backupFirstProductDetails')?.removeAttribute('open');
  hideSummaryStatus();
}

export function startPanel(form: HTMLFormElement): void {
  key()?.addEventListener('click', () => void act());
  form.addEventListener('input', ({ target }) => {
    const isOwn = target instanceof Node && panel()?.contains(target);
    if (shown?.phase === 'changed' && !isOwn) window.VarnoBackupFirstProduct?.refresh();
  });
}
