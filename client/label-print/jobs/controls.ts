/*
 * Works out from the shared page state which keys of the label panel are there, which can be
 * pressed, which one is marked as next, and which hint goes with it. updateControls asks taskState
 * first; if that gives no task, nextStep looks for the first thing still missing. controls then
 * builds a table from element id to wished state, and show writes each entry to the document.
 * Nothing is kept here between calls, so updateControls has to run again after a change of the
 * page or the keys stay as they were.
 */
import { type LabelPrintJob, mostPrintedProducts } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { count } from '../../ui/numbers/amounts';
import { tooManyProducts } from '../jobs-preview/chosen-items';
import { copiesForAll, labelTotal, wrongCopies } from '../jobs-preview/copies';
import { isDirectPrintMode } from '../jobs-preview/direct-mode';
import { canContinue } from '../jobs-steps/sending';
import { canAbandon, hasLine, isFinished, readyToSend } from '../jobs-steps/statuses';
import { canGiveUpRequest } from '../jobs-steps/submission';
import { renderFlow } from '../phone-flow/guidance';
import { updatePhonePrinterControls } from '../phone-printers/controls';
import { hasPrinter } from '../phone-printers/model';
import { updatePickerControls } from '../picker/controls';
import { updatePrinterControls } from '../printers/controls';
import { hasPhonePage, hasWholeList } from '../workbench-state/layout';
import { isLocked, page } from '../workbench-state/page';
import { selectedCount } from '../workbench-state/selection';
import { type TaskState, taskState } from './task-state';

/**
 * What show needs for one key. Without isOff the key can be pressed unless the page is locked, and
 * without text it keeps the words it already has.
 */
interface Control {
  isShown: boolean;
  isOff?: boolean;
  text?: string;
}

const inSeveralBatches = `一次最多打印 ${mostPrintedProducts} 件商品，其余的留到下一批。`;

/** A phone chooses it on the page of the printers. */
const isPrinterUnchosen = (): boolean => hasPhonePage() && page.profile === null;

/** While nothing is being printed: what is missing, and the key for the next step. */
function nextStep(): { hint: string; control: string } {
  // The checks run from the earliest step to the latest and the first that applies wins, so their
  // order is the order in which the user is led. An empty control matches no id in the table: the
  // hint is shown, but no key is marked as next.
  const { initialised, initialisationFailed, products, profiles, profile, preview, settingsChanged } = page;
  const chosen = selectedCount();
  const at = (control: string, hint: string) => ({ control, hint });
  if (!initialised)
    return at('', initialisationFailed ? '打印设置没有加载成功，请点上面的“重新加载”。' : '正在加载打印设置…');
  // Stands before the check for an empty list, so that unsaved settings are named first even when
  // there is no printer profile yet.
  if (settingsChanged) return at('lpAddPrinter', '打印设置还没有保存，请先保存。');
  if (profiles.length === 0) {
    return at(
      'lpAddPrinter',
      hasPrinter(page.phoneStatus)
        ? '打印机已连接。先选标签纸，再打印价签。'
        : '还没有打印机。先添加一台，再打印价签。',
    );
  }
  if (isPrinterUnchosen()) return at('lpAddPrinter', '先选一台打印机，再打印价签。');
  if (!products.result?.total) return at('', '先加载或搜索商品，再勾选需要打印的商品。');
  if (chosen === 0) return at('', '在商品列表里勾选需要打印的商品。');
  // With the whole list at hand a key offers to cut the choice down to the allowed number;
  // otherwise the hint alone has to say it, because controls hides lpFirstProducts there.
  if (chosen > mostPrintedProducts)
    return hasWholeList() ? at('lpFirstProducts', inSeveralBatches) : at('', tooManyProducts);
  if (!profile) return at('', '请选择打印机。');
  if (copiesForAll() === null) return at('', wrongCopies);
  // Comes before the checks of the preview, since direct mode prints without one.
  if (isDirectPrintMode()) return at('lpPrint', '已使用默认模板和打印机，点击打印即可。');
  if (preview?.can_print) return at('lpPrint', '请核对价签，没有问题就打印。');
  if (preview) return at('lpPreview', '有价签不能打印，请调整后重新预览。');
  return at('lpPreview', '先看价签的样子，再打印。');
}

function missingPrinterText(): string {
  if (page.profiles.length > 0) return '选择打印机';
  return hasPrinter(page.phoneStatus) ? '选择标签纸' : '添加打印机';
}

function printText(): string {
  const chosen = selectedCount();
  if (chosen === 0) return '打印商品';
  const total = labelTotal();
  // The number of labels is added only where it says something new: 3 products with 5 labels give
  // both numbers, 3 products with 3 labels just the first. An unknown total is left out as well.
  const labels = total === null || total === chosen ? '' : ` · ${count(total)} 张`;
  return `打印 ${count(chosen)} 件${labels}`;
}

/** Each kind of label in a batch has a key of its own to leave it out. */
const isOneOfSeveral = ({ id }: LabelPrintJob): boolean =>
  page.batch !== null && page.batch.groups.length > 1 && page.batch.groups.some(({ job_id }) => job_id === id);

function controls(task: TaskState | null): Record<string, Control> {
  const { job, pendingReprint, profile, profiles, preview, settingsChanged, products } = page;
  const chosen = selectedCount();
  // The same limits as in nextStep: from 1 to mostPrintedProducts products, and a valid number of
  // copies. If the two drift apart, the hint names a key that can't be pressed.
  const isReady = products.result !== null && chosen > 0 && chosen <= mostPrintedProducts && copiesForAll() !== null;
  const isDirect = isDirectPrintMode();
  const isPrintable = isDirect || preview?.can_print === true;
  const isPreparing = task === null;
  // An empty list of profiles means something only once the page is initialised; until then the
  // key for adding a printer stays hidden.
  const isPrinterMissing = page.initialised && (profiles.length === 0 || settingsChanged || isPrinterUnchosen());
  // A reprint still waiting for its answer hides the keys for unsent labels, so that the old job
  // isn't sent alongside it.
  const hasUnsent = job !== null && hasLine(job, readyToSend) && !pendingReprint;
  const isPreviewed = job !== null && page.continuedJob === job.id;
  const isUnanswered = task?.control === 'lpRecover';
  // Shown only if the task names this very key. Without a task no text is set, and the hidden key
  // keeps its old words.
  const isNext = (id: string): Control => ({ isShown: task?.control === id, ...(task && { text: task.text }) });
  // lpReprintMissing has two ways in: task.reprint shows it beside the key that the task names as
  // next, otherwise it must be that next key itself.
  return {
    lpAddPrinter: {
      isShown: isPreparing && isPrinterMissing,
      text: settingsChanged ? '打开打印设置' : missingPrinterText(),
    },
    lpFirstProducts: {
      // A narrow window has read only some of them.
      isShown: isPreparing && !isPrinterMissing && hasWholeList() && chosen > mostPrintedProducts,
      text: `先选前 ${mostPrintedProducts} 件`,
    },
    lpPreview: {
      isShown: isPreparing && !isPrinterMissing && !(isDirect && chosen === 0),
      isOff: !isReady || !profile || settingsChanged,
    },
    lpPrint: {
      // A phone has room for what can be pressed.
      isShown: isPreparing && !isPrinterMissing && (!hasPhonePage() || isPrintable),
      isOff: !isReady || !isPrintable || settingsChanged,
      text: printText(),
    },
    lpRecover: { isShown: isUnanswered },
    lpConfirmPaper: isNext('lpConfirmPaper'),
    lpNextGroup: isNext('lpNextGroup'),
    lpReprintMissing: task?.reprint ? { isShown: true, text: task.reprint } : isNext('lpReprintMissing'),
    lpContinue: { isShown: hasUnsent && canContinue(job) },
    lpSend: { isShown: hasUnsent, text: isPreviewed ? '重新预览' : '预览未打印的价签' },
    lpRefresh: {
      isShown: job !== null && (!hasPhonePage() || task?.control === 'lpRefresh'),
      text: task?.control === 'lpRefresh' ? task.text : '刷新状态',
    },
    lpNewBatch: { isShown: job !== null && !isUnanswered && isFinished(page) },
    lpAbandon: { isShown: (canAbandon(job) && !isOneOfSeveral(job) && !pendingReprint) || canGiveUpRequest() },
  };
}

/**
 * A temporary template goes before the default one, and that before the layout stored with the
 * printer profile.
 */
function templateText(): string {
  if (page.temporaryTemplate) return '临时模板';
  const template = window.VarnoLabelTemplates?.getDefault();
  if (template) return template.name;
  // Another user's, or one that was saved with the printer.
  return page.profile?.design_layout ? '打印机里的模板' : '标准价签';
}

/**
 * Writes one entry of the table to its key. A lock of the page disables keys whatever the table
 * says, but leaves them visible; an id that isn't in the document is passed over.
 */
function show(id: string, { isShown, isOff = false, text }: Control, isNext: boolean): void {
  const key = $<HTMLButtonElement>(`#${id}`);
  if (!key) return;
  key.hidden = !isShown;
  key.disabled = isOff || isLocked();
  key.classList.toggle('main', isNext);
  if (text !== undefined) key.textContent = text;
}

/** After every change of the page: which keys there are, which can be pressed, and which one is next. */
export function updateControls(): void {
  // After a failed start only another one helps.
  const task = page.initialisationFailed ? null : taskState(page);
  // Task and nextStep both carry hint and control, so the rest needn't know which of them
  // answered.
  const next = task ?? nextStep();
  for (const [id, control] of Object.entries(controls(task))) show(id, control, id === next.control);
  const hint = $('#lpFlowHint');
  if (hasPhonePage()) renderFlow(next.hint, task !== null && !isFinished(page));
  else if (hint) hint.textContent = next.hint;
  const settings = $('#lpSettings');
  // Settings belong to a batch that is still being put together, so they go away as soon as there
  // is a task.
  if (settings) settings.hidden = task !== null;
  const copies = $<HTMLInputElement>('#lpCopies');
  if (copies) copies.disabled = page.busy || task !== null;
  updatePickerControls();
  if (isAndroidApp()) updatePhonePrinterControls();
  else updatePrinterControls();
  window.VarnoLabelTemplates?.refresh(page.scope, isLocked());
  const template = $('#lpTemplate');
  if (template) template.textContent = templateText();
}
