/** The amount in hand: at most one, and only while somebody can see and change it. */

/** Pesos and dollars of the rates and of the wages, and what is in per cent. */
const selectableFields = '#dolarAmount, #yuanAmount, #crossAmount, #dolarProfit, #salaryAmount, [data-payroll-typed]';
const exchangeFields = '#dolarAmount, #yuanAmount, #crossAmount';
const hidingAttributes = ['class', 'hidden', 'disabled', 'readonly', 'style', 'inert'];

let active: HTMLInputElement | null = null;
let isExchangeEditing = false;
let whenReleased: (field: HTMLInputElement) => void = () => {};
const visibility = new MutationObserver(releaseIfUnusable);

export const activeField = (): HTMLInputElement | null => active;

export function isAmountField(target: EventTarget | null): target is HTMLInputElement {
  return target instanceof HTMLInputElement && target.matches(selectableFields) && !target.disabled && !target.readOnly;
}

export function canBeSelected(field: HTMLInputElement): boolean {
  const isShown = !field.closest('[hidden], .hidden, [inert]') && field.getClientRects().length > 0;
  return isAmountField(field) && !document.hidden && isShown;
}

export function activateField(field: HTMLInputElement): void {
  if (active && active !== field) releaseField(active);
  active = field;
  reportExchangeEditing(field.matches(exchangeFields));
  visibility.disconnect();
  for (let element: Element | null = field; element; element = element.parentElement)
    visibility.observe(element, { attributeFilter: hidingAttributes });
}

export function releaseField(field: HTMLInputElement): void {
  whenReleased(field);
  collapseToEnd(field);
  if (field !== active) return;
  active = null;
  visibility.disconnect();
  reportExchangeEditing(false);
}

function collapseToEnd(field: HTMLInputElement): void {
  try {
    field.setSelectionRange(field.value.length, field.value.length);
  } catch {
    // Some kinds of fields have no selection.
  }
}

export function releaseActiveField(): void {
  if (active) releaseField(active);
}

/** Hidden or locked while somebody was in it. */
export function releaseIfUnusable(): void {
  if (!active || canBeSelected(active)) return;
  const field = active;
  releaseField(field);
  field.blur();
}

function reportExchangeEditing(isEditing: boolean): void {
  if (isEditing === isExchangeEditing) return;
  isExchangeEditing = isEditing;
  try {
    const host = window.VarnoPaymentEntry;
    if (host?.setExchangeEditing) host.setExchangeEditing(isEditing);
    else host?.setEditing?.(isEditing);
  } catch {
    // Typing an amount doesn't depend on who hears of it.
  }
}

export function onRelease(released: (field: HTMLInputElement) => void): void {
  whenReleased = released;
}
