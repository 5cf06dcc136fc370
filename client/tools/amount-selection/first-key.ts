/**
 * The first key after all was selected replaces the amount. Some phone keyboards put it behind the selected text instead:
 * then what was typed takes the amount's place afterwards.
 */

interface SelectedAmount {
  readonly field: HTMLInputElement;
  readonly value: string;
  frame: number;
  isAnnounced: boolean;
  /** What the edit brings, as far as anybody said so. */
  inserted: string | null;
}

let selected: SelectedAmount | null = null;

const selectedIn = (target: EventTarget | null): SelectedAmount | null =>
  selected?.field === target ? selected : null;

export function dropSelected(field: EventTarget | null): void {
  if (!selected || selected.field !== field) return;
  cancelAnimationFrame(selected.frame);
  selected = null;
}

/** At once, and again in the next frame: by then the phone has put its own caret. */
export function selectAmount(field: HTMLInputElement, isStillWanted: () => boolean): void {
  if (selected) dropSelected(selected.field);
  const own: SelectedAmount = { field, value: field.value, frame: 0, isAnnounced: false, inserted: null };
  selected = own;
  field.select();
  own.frame = requestAnimationFrame(() => {
    if (selected === own && field.value === own.value && isStillWanted()) field.select();
  });
}

function moveCaret({ key, target }: KeyboardEvent): void {
  if (/^(Arrow|Home|End)/.test(key)) dropSelected(target);
}

function rememberPasted({ target, clipboardData }: ClipboardEvent): void {
  const own = selectedIn(target);
  if (own) own.inserted = clipboardData?.getData('text/plain') ?? null;
}

function beforeEdit({ target, inputType, data, isComposing }: InputEvent): void {
  const own = selectedIn(target);
  if (!own || isComposing) return;
  if (own.field.value !== own.value) {
    dropSelected(target);
    return;
  }
  own.isAnnounced = true;
  own.inserted = data ?? own.inserted;
  if (/^(insert|delete)/.test(inputType)) own.field.select();
}

function afterEdit(event: Event): void {
  const own = selectedIn(event.target);
  if (!own) return;
  dropSelected(own.field);
  if (!(event instanceof InputEvent) || event.isComposing || !event.inputType.startsWith('insert')) return;
  const { field, value: kept } = own;
  if (kept === '' || field.value.length <= kept.length) return;
  const typed = event.data ?? own.inserted ?? (own.isAnnounced ? null : addedTo(kept, field.value));
  if (typed) field.value = typed;
}

/** What the new text has between its beginning and its end that are those of the old one. */
function addedTo(kept: string, value: string): string {
  let start = 0;
  while (start < kept.length && kept[start] === value[start]) start += 1;
  let end = 0;
  while (end < kept.length - start && kept.at(-1 - end) === value.at(-1 - end)) end += 1;
  return value.slice(start, value.length - end);
}

export function startFirstKey(): void {
  document.addEventListener('keydown', moveCaret, true);
  document.addEventListener('paste', rememberPasted, true);
  document.addEventListener('compositionstart', ({ target }) => dropSelected(target), true);
  document.addEventListener('beforeinput', beforeEdit, true);
  document.addEventListener('input', afterEdit, true);
}
