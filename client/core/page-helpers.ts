import { $ } from './dom';

/** How the main page writes amounts and dates, and two setters for elements that a page may lack. */

const pesos = new Intl.NumberFormat('es-AR', { style: 'currency', currency: 'ARS' });

/** "$ 1.234,50" */
export function money(value: unknown): string {
  return value === null || value === undefined ? '—' : pesos.format(Number(value));
}

/** A fraction as a percentage: 0.125 is 12.50%. */
export function percent(fraction: number | null | undefined): string {
  return fraction === null || fraction === undefined ? '—' : `${(fraction * 100).toFixed(2)}%`;
}

export function displayInquiryUpdateDate(value: unknown): string {
  return window.VarnoUpdateTime?.format(value) ?? '未知';
}

export const displayDatabaseTimestamp = displayInquiryUpdateDate;

export function setOptionalTextContent(id: string, text: string): void {
  const element = document.getElementById(id);
  if (element) element.textContent = text;
}

export function setOptionalFormValue(form: HTMLFormElement | null | undefined, name: string, value: string): void {
  const control = form?.elements.namedItem(name);
  if (control && 'value' in control) control.value = value;
}

export function supplierDialogOpen(): boolean {
  return $('#supplierDirectoryDialog[open]') !== null;
}
