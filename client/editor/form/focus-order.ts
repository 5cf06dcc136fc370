import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { inReadingOrder } from './focus-order-rows';

/** The way that Enter takes through the editor's fields. */

const statusTrigger = '#posProductStatusTrigger';
/** Sales are looked up, not filled in: the way doesn't lead through their ranges. */
const stepFields = [
  'input:not([type="hidden"], [type="checkbox"], [type="radio"], [type="file"], [type="date"])',
  'textarea',
  'select',
  statusTrigger,
]
  .map((field) => `${field}:enabled:not([readonly], #posSalesPanel *)`)
  .join();

/** Those that are filled in for nearly every product. */
const posEditorPrimaryStepNames: ReadonlySet<string> = new Set([
  'name',
  'specification',
  'unit_code',
  'carton_price',
  'carton_quantity',
  'cost_price',
  'total_fee_percent',
  'profit_percent',
  'retail_price',
]);

/** Where the cursor was last, for moves that the browser makes by itself. */
export const editorCursor: { last: HTMLElement | null } = { last: null };

export function isStepField(target: unknown): target is HTMLElement {
  return target instanceof HTMLElement && target.matches(stepFields) && target.closest('form') === editorForm();
}

/** The phone's own layout moves the cells about, so their order in the document says nothing. */
export function posEditorUsesVisualOrder(): boolean {
  return editorDialog()?.dataset.androidCustomLayout === 'true';
}

function isReachedVisually(field: HTMLElement): boolean {
  return field.matches(statusTrigger) || (field.tabIndex >= 0 && field.inputMode !== 'none');
}

export function posEditorFocusableFields(form: HTMLFormElement): HTMLElement[] {
  const fields = [...form.querySelectorAll<HTMLElement>(stepFields)].filter((field) => field.checkVisibility());
  if (!posEditorUsesVisualOrder()) return fields;
  const placed = fields.filter(isReachedVisually).map((field) => {
    const { top, left } = field.getBoundingClientRect();
    return { field, top, left };
  });
  return inReadingOrder(placed).map(({ field }) => field);
}

export function isPosEditorPrimaryStep(field: HTMLElement | null | undefined): boolean {
  const name = field?.getAttribute('name');
  return Boolean(name && posEditorPrimaryStepNames.has(name) && field?.closest('#posEditorMainFields'));
}

/** Whether the way leads from the one straight to the other. */
export function isNextStep(from: Element | null, to: HTMLElement): boolean {
  const form = editorForm();
  if (!form || !from) return false;
  const fields: Element[] = posEditorFocusableFields(form);
  return fields.includes(from) && fields[fields.indexOf(from) + 1] === to;
}
