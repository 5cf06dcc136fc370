/*
 * Reads the texts of the printer form and refuses those that can't be used. A refusal marks the
 * field, brings it into view and throws its message, so checks stop at the first problem. The
 * marks stay until clearMarks removes them.
 */
import { $ } from '../../core/dom';
import { page } from '../workbench-state/page';
import { focusAfterTask } from '../workbench-state/tasks';
import { type FieldProblem, type PrinterTexts, printerFields } from './form-checks';

export const printerField = (id: string): HTMLInputElement | HTMLSelectElement | null => $(`#${id}`);

/**
 * A field that isn't on the page reads like an empty one.
 */
export const textIn = (id: string): string => printerField(id)?.value.trim() ?? '';

export const formTexts = (): PrinterTexts =>
  Object.fromEntries(printerFields.map((id) => [id, textIn(id)])) as PrinterTexts;

export function clearMarks(): void {
  for (const field of document.querySelectorAll('#lpPrintSettings [aria-invalid]'))
    field.removeAttribute('aria-invalid');
}

/** Fails with the message; the field gets the focus once it can be used again. */
export function markInvalidPrinterField(id: string, message: string): never {
  const field = $(`#${id}`);
  field?.setAttribute('aria-invalid', 'true');
  const fold = field?.closest('details');
  // A field inside a closed fold can neither be seen nor take the focus, so the fold opens before
  // the scrolling.
  if (fold) fold.open = true;
  field?.scrollIntoView({ block: 'center' });
  // A group of keys has its first one.
  focusAfterTask(field?.querySelector<HTMLElement>('button') ?? field);
  throw new Error(message);
}

export function refuseProblem(problem: FieldProblem | null): void {
  if (problem) markInvalidPrinterField(problem.field, problem.message);
}

/** Where the labels are to come out. */
export function requireOutput(): void {
  const target = page.targets.find(({ id }) => id === textIn('lpTarget'));
  // The call never returns, so target is known to exist in the next check.
  if (!target) markInvalidPrinterField('lpTarget', '请选择输出设备');
  // A Bluetooth printer has no queue, so only the others are asked for one.
  if (target.target_kind !== 'ANDROID_BLUETOOTH' && !textIn('lpQueue'))
    markInvalidPrinterField('lpQueue', '请选择打印机');
}
