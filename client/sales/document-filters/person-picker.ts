/*
 * Puts a button and one shared option dialog in front of hidden select elements. Each select is
 * paired with its key; a click fills the dialog with the options of that select, and the code
 * taken there is written back to it and announced as a change, as if made by hand. The choice
 * lives only in the select, so the keys are redrawn from it after each change.
 */
import { $, html, rawHtml, setOptionalTextContent } from '../../core/dom';
import { OptionDialog, showOnKey } from '../../ui/dialogs/option-dialog';
import { icon } from '../../ui/look/icons';

/** One register or one cashier, for the details and for the comparison of periods. The selects behind hold the choice. */

type Kind = '收银台' | '收银员';

interface Picker {
  readonly select: HTMLSelectElement;
  readonly key: HTMLButtonElement;
  readonly kind: Kind;
}

const dialog = new OptionDialog('salesCashierPicker', 'data-cashier-code');
const pickers: Picker[] = [];
/**
 * The dialog hands back nothing but a code, so this remembers which select the code belongs to. It
 * is set before the dialog opens and stays set after it closes.
 */
let served: Picker | null = null;

function noteOf({ select, kind }: Picker): string {
  // The two comparison selects may be combined, the others empty each other. For 收银员 the note
  // reads 选择具体收银员后将清空收银台筛选。
  if (select.id.startsWith('salesComparison')) return '对比只计算所选的收银台和收银员。';
  return `选择具体${kind}后将清空${kind === '收银员' ? '收银台' : '收银员'}筛选。`;
}

function open(picker: Picker): void {
  const { select, kind } = picker;
  // All pickers share the dialog: a second click while it is open would change the served picker
  // and send the code to the wrong select.
  if (dialog.isOpen || select.disabled) return;
  served = picker;
  setOptionalTextContent('salesCashierPickerTitle', `选择${kind}`);
  setOptionalTextContent('salesCashierPickerNote', noteOf(picker));
  $('#salesCashierOptions')?.setAttribute('aria-label', `${kind}名单`);
  const glyph = html`<span class="option-dialog-glyph">${rawHtml(icon(kind === '收银台' ? 'till' : 'person'))}</span>`;
  dialog.open({
    options: [...select.options].map(({ value, text, selected }) => ({ code: value, name: text, isChosen: selected })),
    picture: () => glyph,
  });
}

function take(code: string): void {
  const select = served?.select;
  dialog.close();
  // The options may have changed while the dialog was open, so the code is looked up in the select
  // as it is now. Assigning a value that no option has would leave nothing selected.
  const isOffered = [...(select?.options ?? [])].some(({ value, disabled }) => value === code && !disabled);
  if (!select || select.disabled || !isOffered) return;
  select.value = code;
  // Assigning a value fires no event by itself. It has to bubble, because the details filters
  // listen on an element around the select.
  select.dispatchEvent(new Event('change', { bubbles: true }));
}

export function refreshPersonKeys(): void {
  for (const { select, key } of pickers) {
    showOnKey(key, (select.selectedOptions[0] ?? select.options[0])?.text ?? '');
    key.disabled = select.disabled;
  }
}

export const closePersonPicker = (): void => dialog.close();

function add(selectId: string, kind: Kind, keyOf: (select: HTMLSelectElement) => HTMLButtonElement | null): void {
  const select = $<HTMLSelectElement>(`#${selectId}`);
  const key = select && keyOf(select);
  // Without a key the select is left visible and works as before; it is hidden only further down.
  if (!key) return;
  const picker = { select, key, kind };
  pickers.push(picker);
  select.classList.add('hidden');
  key.addEventListener('click', () => open(picker));
  select.addEventListener('change', refreshPersonKeys);
}

function keyAfter(select: HTMLSelectElement, kind: Kind): HTMLButtonElement {
  const key = document.createElement('button');
  key.type = 'button';
  key.className = 'box sales-comparison-picker-trigger';
  key.ariaLabel = `选择${kind}`;
  key.ariaHasPopup = 'dialog';
  key.setAttribute('aria-controls', 'salesCashierPicker');
  select.after(key);
  return key;
}

export function startPersonPickers(): void {
  add('salesDetailsRegister', '收银台', () => $<HTMLButtonElement>('#openDetailRegister'));
  add('salesDetailsOperator', '收银员', () => $<HTMLButtonElement>('#openDetailOperator'));
  add('salesComparisonRegister', '收银台', (select) => keyAfter(select, '收银台'));
  add('salesComparisonOperator', '收银员', (select) => keyAfter(select, '收银员'));
  dialog.start(take);
  // A register and a cashier exclude each other there: the other one is emptied only now.
  $('#salesDetailsFilters')?.addEventListener('change', () => queueMicrotask(refreshPersonKeys));
  refreshPersonKeys();
}
