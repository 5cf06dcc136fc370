import type { PrinterProfile } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { isDirectPrintMode } from '../jobs-preview/direct-mode';
import { deviceAt } from '../phone-printers/printer-lists';
import { page } from '../workbench-state/page';
import { selectedCount } from '../workbench-state/selection';

/** What the phone's page says beside its keys. */

function printerName(profile: PrinterProfile | null): string {
  if (!profile) return '还没有选打印机';
  const { id, queue_name, bluetooth_address } = profile;
  if (id.startsWith('sunmi-builtin-')) return '本机打印机';
  return queue_name || deviceAt(bluetooth_address, page.phoneStatus)?.name || '蓝牙打印机';
}

/** Whoever has everything set up needs no directions. */
function renderSteps(isPrinting: boolean): void {
  const list = $('#lpFlowSteps');
  if (!list) return;
  list.hidden = isPrinting || page.job !== null || isDirectPrintMode();
  const isPrinterReady = page.profile !== null && !page.settingsChanged;
  const current = selectedCount() === 0 ? 0 : isPrinterReady ? 2 : 1;
  for (const [place, step] of [...list.children].entries()) {
    step.ariaCurrent = place === current ? 'step' : null;
    step.classList.toggle('is-complete', place < current);
  }
}

/** The next labels stand where the list was read to its end before. */
let shownLabels = '';

function showFromTop(isPrinting: boolean): void {
  const labels = isPrinting ? (page.job?.id ?? '') : '';
  if (labels === shownLabels) return;
  shownLabels = labels;
  const panel = $('#labelPagePrint');
  if (panel && panel.getBoundingClientRect().top < 0) panel.scrollIntoView();
}

let directions = '';

/** The page's own line isn't in view here: what it says takes the place of the directions. */
export function renderHint(): void {
  const hint = $('#lpFlowHint');
  if (!hint) return;
  const { busy, statusText, statusIsError } = page;
  const text = busy ? statusText || '正在处理，请稍候…' : statusIsError && statusText ? statusText : directions;
  hint.textContent = text;
  hint.classList.toggle('error', statusIsError);
  // The labels that have to be looked at lie over it.
  const problem = $('#lpPhonePreviewProblem');
  if (problem) problem.textContent = statusIsError ? statusText : '';
}

/** After every change of the page. */
export function renderFlow(hint: string, isPrinting: boolean): void {
  directions = hint;
  renderHint();
  renderSteps(isPrinting);
  $('#labelPagePrint')?.classList.toggle('printing', isPrinting);
  showFromTop(isPrinting);
  const chosen = selectedCount();
  const isListHidden = page.job !== null || isPrinting;
  $('#lpSelectAll')?.toggleAttribute('hidden', isListHidden || chosen > 0 || !page.products.result?.total);
  $('#lpSelectNone')?.toggleAttribute('hidden', isListHidden || chosen === 0);
  const settings = $<HTMLButtonElement>('#lpOpenSettings');
  if (settings) {
    settings.hidden = isListHidden;
    settings.disabled = page.busy;
  }
  const printer = $<HTMLButtonElement>('#lpPrinter');
  if (printer) {
    printer.textContent = printerName(page.profile);
    printer.disabled = page.busy;
  }
}
