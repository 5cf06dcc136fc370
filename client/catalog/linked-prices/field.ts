import { batchPriceWorkspace } from '../../core/bridge/batch-price';
import { editorField } from '../../core/navigation/product-editor';

/** The editor's field for the code that links a product's price with those of others. */

export const codeInput = (): HTMLInputElement | null => editorField('similar_code');

/** The database doesn't know such codes, or the product isn't open for them. */
export const isFieldOff = (): boolean => codeInput()?.disabled !== false;

/** Whose codes and products these are: database, way, account and rights. */
export const usageScope = (): string => batchPriceWorkspace.contextKey();

/** Codes are written in capitals; the cursor stays after the same letters. */
export function putIntoCapitals(input: HTMLInputElement): void {
  const { value, selectionStart, selectionEnd, selectionDirection } = input;
  const capitals = value.toUpperCase();
  if (capitals === value) return;
  const after = (place: number | null): number => value.slice(0, place ?? value.length).toUpperCase().length;
  input.value = capitals;
  input.setSelectionRange(after(selectionStart), after(selectionEnd), selectionDirection ?? undefined);
}
