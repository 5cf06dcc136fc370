import { $ } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import { mostProducts, tooManyProducts } from '../jobs-preview/chosen-items';
import { copiesForAll, labelTotal, wrongCopies } from '../jobs-preview/copies';
import { canAbandon, done, hasLine, hasOnly, readyToSend } from '../jobs-steps/statuses';
import { canGiveUpRequest } from '../jobs-steps/submission';
import { updatePickerControls } from '../picker/controls';
import { updatePrinterControls } from '../printers/controls';
import { isWideLayout } from '../workbench-state/layout';
import { isLocked, page } from '../workbench-state/page';
import { selectedCount } from '../workbench-state/selection';
import { type TaskState, taskState } from './task-state';

interface Control {
  isShown: boolean;
  isOff?: boolean;
  text?: string;
}

const inSeveralBatches = `一次最多打印 ${mostProducts} 件商品，其余的留到下一批。`;

/** While nothing is being printed: what is missing, and the key for the next step. */
function nextStep(): { hint: string; control: string } {
  const { initialised, initialisationFailed, products, profiles, profile, preview, settingsChanged } = page;
  const chosen = selectedCount();
  const at = (control: string, hint: string) => ({ control, hint });
  if (!initialised)
    return at('', initialisationFailed ? '打印设置没有加载成功，请点上面的“重新加载”。' : '正在加载打印设置…');
  if (profiles.length === 0) return at('lpAddPrinter', '还没有打印机。先添加一台，再打印价签。');
  if (!products.result) return at('', '先加载或搜索商品，再勾选需要打印的商品。');
  if (chosen === 0) return at('', '在商品列表里勾选需要打印的商品。');
  if (chosen > mostProducts) return isWideLayout() ? at('lpFirstProducts', inSeveralBatches) : at('', tooManyProducts);
  if (!profile) return at('', '请选择打印机。');
  if (settingsChanged) return at('lpAddPrinter', '打印设置还没有保存，请先保存。');
  if (copiesForAll() === null) return at('', wrongCopies);
  if (preview?.can_print) return at('lpPrint', '请核对上面的价签，没有问题就打印。');
  if (preview) return at('lpPreview', '有价签不能打印，请调整后重新预览。');
  return at('lpPreview', '先看价签的样子，再打印。');
}

function printText(): string {
  const chosen = selectedCount();
  if (chosen === 0) return '打印商品';
  const total = labelTotal();
  const labels = total === null || total === chosen ? '' : ` · ${count(total)} 张`;
  return `打印 ${count(chosen)} 件${labels}`;
}

function controls(task: TaskState | null): Record<string, Control> {
  const { job, pendingReprint, profile, profiles, preview, settingsChanged, products } = page;
  const chosen = selectedCount();
  const isReady = products.result !== null && chosen > 0 && chosen <= mostProducts && copiesForAll() !== null;
  const isPreparing = task === null;
  const isPrinterMissing = page.initialised && (profiles.length === 0 || settingsChanged);
  const hasUnsent = job !== null && hasLine(job, readyToSend) && !pendingReprint;
  const isPreviewed = job !== null && page.continuedJob === job.id;
  const isUnanswered = task?.control === 'lpRecover';
  const isNext = (id: string): Control => ({ isShown: task?.control === id, ...(task && { text: task.text }) });
  return {
    lpAddPrinter: {
      isShown: isPreparing && isPrinterMissing,
      text: settingsChanged ? '打开打印设置' : '添加打印机',
    },
    lpFirstProducts: {
      // A narrow window has read only some of them.
      isShown: isPreparing && !isPrinterMissing && isWideLayout() && chosen > mostProducts,
      text: `先选前 ${mostProducts} 件`,
    },
    lpPreview: { isShown: isPreparing && !isPrinterMissing, isOff: !isReady || !profile || settingsChanged },
    lpPrint: {
      isShown: isPreparing && !isPrinterMissing,
      isOff: !isReady || !preview?.can_print || settingsChanged,
      text: printText(),
    },
    lpRecover: { isShown: isUnanswered },
    lpConfirmPaper: isNext('lpConfirmPaper'),
    lpReprintMissing: isNext('lpReprintMissing'),
    lpContinue: { isShown: hasUnsent && isPreviewed },
    lpSend: { isShown: hasUnsent, text: isPreviewed ? '重新预览' : '预览未打印的价签' },
    lpRefresh: { isShown: job !== null },
    lpNewBatch: { isShown: job !== null && !isUnanswered && hasOnly(job, done) },
    lpAbandon: { isShown: (canAbandon(job) && !pendingReprint) || canGiveUpRequest() },
  };
}

function templateText(): string {
  if (page.temporaryTemplate) return '临时模板';
  const template = window.VarnoLabelTemplates?.getDefault();
  if (template) return template.name;
  // Another user's, or one that was saved with the printer.
  return page.profile?.design_layout ? '打印机里的模板' : '标准价签';
}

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
  const next = task ?? nextStep();
  for (const [id, control] of Object.entries(controls(task))) show(id, control, id === next.control);
  const hint = $('#lpFlowHint');
  if (hint) hint.textContent = next.hint;
  const settings = $('#lpSettings');
  if (settings) settings.hidden = task !== null;
  const copies = $<HTMLInputElement>('#lpCopies');
  if (copies) copies.disabled = page.busy || task !== null;
  updatePickerControls();
  updatePrinterControls();
  window.VarnoLabelTemplates?.refresh(page.scope, isLocked());
  const template = $('#lpTemplate');
  if (template) template.textContent = templateText();
}
