import { editorForm } from '../../core/navigation/product-editor';

/**
 * Other programs store numbers with more decimals than can be typed here. Such a number must not stop the save of its
 * product: while the product is open, its field takes as many.
 */

const usualSteps = new WeakMap<HTMLInputElement, string>();

const decimalsIn = (number: string): number => number.split('.')[1]?.length ?? 0;

function allowStoredDecimals(form: HTMLFormElement): void {
  for (const field of form.querySelectorAll<HTMLInputElement>('input[step]:not([step="any"])')) {
    const usual = usualSteps.get(field) ?? field.step;
    usualSteps.set(field, usual);
    const decimals = decimalsIn(window.VarnoArgentinaNumbers?.editorDecimalText(field) ?? field.value);
    field.step = decimals > decimalsIn(usual) ? (10 ** -decimals).toFixed(decimals) : usual;
  }
}

export function startStoredDecimals(): void {
  const form = editorForm();
  // The second one tells of every product that follows, new ones too.
  for (const event of ['posproductloaded', 'poseditorlayoutchange']) {
    form?.addEventListener(event, () => allowStoredDecimals(form));
  }
}
