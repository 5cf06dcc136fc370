import { $ } from '../../core/dom';
import { page } from '../workbench-state/page';
import { focusAfterTask } from '../workbench-state/tasks';
import { type PrinterTexts, printerFields, problemIn } from './form-checks';

/** A4 is for sheets of labels, which only templates have. */
const [longestLabelMm, longestSheetMm] = [210, 297];

export const printerField = (id: string): HTMLInputElement | HTMLSelectElement | null => $(`#${id}`);

export const textIn = (id: string): string => printerField(id)?.value.trim() ?? '';

export const formTexts = (): PrinterTexts =>
  Object.fromEntries(printerFields.map((id) => [id, textIn(id)])) as PrinterTexts;

export function clearMarks(): void {
  for (const field of document.querySelectorAll('#lpPrintSettings [aria-invalid]'))
    field.removeAttribute('aria-invalid');
}

/** Fails with the message; the field gets the focus once it can be used again. */
export function markInvalidPrinterField(id: string, message: string): never {
  const field = printerField(id);
  field?.setAttribute('aria-invalid', 'true');
  const fold = field?.closest('details');
  if (fold) fold.open = true;
  field?.scrollIntoView({ block: 'center' });
  focusAfterTask(field);
  throw new Error(message);
}

export function validatePrinterForm(): void {
  clearMarks();
  if (!page.targets.some(({ id }) => id === textIn('lpTarget'))) markInvalidPrinterField('lpTarget', '请选择输出设备');
  if (!textIn('lpQueue')) markInvalidPrinterField('lpQueue', '请选择打印机');
  const problem = problemIn(formTexts(), page.designLayout ? longestSheetMm : longestLabelMm);
  if (problem) markInvalidPrinterField(problem.field, problem.message);
}
