import { isAndroidApp } from '../../core/host/mode';
import { barcodeOf, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { LabelMode } from '../../label-print/services';

/** What is known of the phone's label printer. It holds for one shop's database, the complaints for one product. */
export const printer = {
  scope: '',
  isConnected: false,
  phase: '',
  checkError: '',
  printError: '',
  complaintsOf: '',
  /** Somebody has pressed the printer's key and waits for it. */
  wait: null as AbortController | null,
};

/** Tells one opening of a product from the next. */
export function openProductKey(): string {
  const form = editorForm();
  const scope = services.posProductMetadataCacheKey();
  return JSON.stringify([scope, state.posEditorOpenGeneration ?? 0, form?.dataset.mode, form?.dataset.barcode]);
}

export function forgetPrinter(scope: string): void {
  Object.assign(printer, { scope, isConnected: false, phase: '', checkError: '', printError: '' });
}

export function forgetOldComplaints(): void {
  const key = openProductKey();
  if (printer.complaintsOf === key) return;
  Object.assign(printer, { complaintsOf: key, checkError: '', printError: '' });
}

/** The phone draws labels of products that the database has. */
export function labelMode(form: HTMLFormElement): LabelMode {
  const immediate = window.VarnoImmediateProductPrint;
  if (!isAndroidApp() || form.dataset.mode === 'create') return 'legacy';
  return immediate?.available() ? immediate.mode(barcodeOf(form)) : 'legacy';
}

export const printerComplaint = (): string => printer.printError || printer.checkError;
