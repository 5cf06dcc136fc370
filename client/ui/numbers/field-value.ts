/** What a number field holds, as a decimal text with a point. */
export function decimalTextOf(field: HTMLInputElement | null): string {
  return window.VarnoArgentinaNumbers?.editorDecimalText(field) ?? field?.value.trim() ?? '';
}
