/**
 * Writes what a field showed before back into it. Written by itself, "10.054" would be read as ten and a bit where the
 * field groups its thousands.
 */
export function writeShownText(field: HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement, text: string): void {
  const numbers = window.VarnoArgentinaNumbers;
  const isGrouped = field instanceof HTMLInputElement && numbers?.groupsWhileEditing(field) === true;
  field.value = isGrouped ? text.replaceAll('.', '') : text;
  if (isGrouped) numbers.normalizeInput(field);
}
