/*
 * Opens a dialog with the whole number when a field of the product editor is too narrow for it
 * even at the smallest size. Focus or a click on a field leads to a fresh fit, and the overflow
 * mark it leaves decides whether the dialog opens. Opening notes the field, its product and its
 * text; typing is then checked and regrouped inside the dialog, and nothing reaches the field
 * before the apply button. Applying compares the field with what was noted, tries the text on a
 * copy, writes it and reads it back. The one dialog is built at first need and used again for
 * later fields.
 */
import { html, setHtml } from '../../core/dom';
import { hasPhoneShell, isAndroidApp, isWindowsFullCatalogMode } from '../../core/host/mode';
import { parseNumber, plainDecimal } from '../numbers/argentine-numbers';
import { type Regrouped, readTyped, regroup } from '../numbers/decimal-text';
import { decimalsOf, isNumberInput } from '../numbers/field-kinds';
import { forgetKeys, takeKeys } from '../numbers/typed-keys';
import { textWithout } from '../text-without';
import { fitInput, isFittedInput, scheduleFit, startNumberInputFit } from './input-fit';

const tooManyDecimals = '最多允许两位小数。';
const outOfDate = '商品资料已变化，请关闭后重新打开。';
const notANumber = '请填写有效的数字。';
/** A caption may have its shortcut beside it, and the last price. */
const besidesCaption = 'kbd, small';

/**
 * The state of the field on opening. `isUpToDate` compares `scope` and `value` with the present
 * ones, so that a number isn't written into another product or over a newer text.
 */
interface Viewed {
  field: HTMLInputElement;
  scope: string;
  value: string;
}

interface Viewer {
  dialog: HTMLDialogElement;
  title: HTMLElement;
  input: HTMLInputElement;
  status: HTMLElement;
  close: HTMLButtonElement;
  apply: HTMLButtonElement;
}

let viewer: Viewer | null = null;
/**
 * Null while no number is being viewed; the handlers of the dialog do nothing then.
 */
let viewed: Viewed | null = null;
/**
 * The last text the viewer accepted: refused input falls back to it, and `regroup` gets it as the
 * text before the edit.
 */
let lastText = '';
/** The focus that comes back to this field doesn't open the viewer again. */
let returningTo: HTMLInputElement | null = null;

const isActive = (): boolean => isAndroidApp() || hasPhoneShell() || isWindowsFullCatalogMode();

/**
 * Changes when the same form is filled with another product. As JSON the parts can't run into each
 * other, and a missing one becomes null.
 */
function scopeOf({ form }: HTMLInputElement): string {
  return JSON.stringify([form?.dataset.mode, form?.dataset.barcode, window.LumatraAppBridge?.productEditorScope()]);
}

/**
 * Only an explicit false refuses: without the core on the window, or without `data-decimals="2"`,
 * any text passes here.
 */
function allows({ dataset }: HTMLInputElement, text: string): boolean {
  return dataset.decimals !== '2' || window.VarnoUsdPurchaseCore?.ratePrecisionAllowed(text) !== false;
}

/** Fields that group their thousands; the others (codes, notes) take a text as it is. */
const isNumber = (field: HTMLInputElement): boolean => Boolean(window.VarnoArgentinaNumbers) && isNumberInput(field);

function openNumericInputViewer(field: HTMLInputElement): void {
  // The mark may be older than the present value, so it is renewed before it is asked below.
  fitInput(field);
  viewer ??= buildViewer();
  // A click that also brings the focus asks twice for the viewer; the second request finds the
  // dialog open and ends here.
  if (!isActive() || viewer.dialog.open || field.disabled || field.dataset.numericInputOverflow !== 'true') return;
  const { dialog, title, input, status, close, apply } = viewer;
  viewed = { field, scope: scopeOf(field), value: field.value };
  lastText = field.value;
  input.value = field.value;
  forgetKeys(input);
  input.readOnly = field.readOnly;
  const caption = textWithout(field.closest('label')?.querySelector('span'), besidesCaption).trim();
  title.textContent = field.ariaLabel || caption || '完整数字';
  apply.hidden = field.readOnly;
  close.textContent = field.readOnly ? '关闭' : '取消';
  status.textContent = '';
  dialog.showModal();
  // Leaving the field may have changed how it shows its number.
  viewed.value = field.value;
  input.focus();
  if (!field.readOnly && isAndroidApp()) input.select();
}

function closeViewer(): void {
  if (!viewer?.dialog.open) return;
  // Set before closing, because `close()` gives the focus back to the field at once and `focused`
  // has to know it by then.
  returningTo = viewed?.field ?? null;
  viewer.dialog.close();
}

function checkInsertion(event: InputEvent): void {
  const { data, inputType } = event;
  if (!viewer || !viewed || !data || !inputType.startsWith('insert')) return;
  const { value, selectionStart, selectionEnd } = viewer.input;
  // The text as it would be after the insertion, with the selection replaced, so that a third
  // decimal is refused before it shows.
  const text = value.slice(0, selectionStart ?? 0) + data + value.slice(selectionEnd ?? 0);
  if (allows(viewed.field, text)) return;
  event.preventDefault();
  viewer.status.textContent = tooManyDecimals;
}

/** Marks mean what they mean in the field; decimals that the field won't take are refused when they are applied. */
function regroupViewed(field: HTMLInputElement, input: HTMLInputElement, inputType: string): Regrouped | null {
  const { value, selectionStart } = input;
  const edit = { value, caret: selectionStart ?? value.length, grouped: lastText, inputType };
  const endless = Number.POSITIVE_INFINITY;
  return regroup(
    edit,
    endless,
    (shown, added) => takeKeys(input, shown, added, decimalsOf(field)) ?? readTyped(shown + added, endless),
  );
}

function textChanged(event: Event): void {
  // Text that is still being composed is left alone, since changing it would disturb the input
  // method; `compositionend` brings it here when it is done.
  if (!viewer || !viewed || (event instanceof InputEvent && event.isComposing)) return;
  const { input, status } = viewer;
  // Catches what got past `checkInsertion`. A text that became shorter is let through even if it
  // isn't allowed, or too many decimals could never be deleted one by one.
  if (!allows(viewed.field, input.value) && input.value.length >= lastText.length) {
    input.value = lastText;
    status.textContent = tooManyDecimals;
    return;
  }
  if (isNumber(viewed.field)) {
    const next = regroupViewed(viewed.field, input, event instanceof InputEvent ? event.inputType : '');
    // Written only when it differs, because setting the value moves the caret, which then has to
    // be put back.
    if (next && next.text !== input.value) {
      input.value = next.text;
      input.setSelectionRange(next.caret, next.caret);
    }
  }
  lastText = input.value;
  status.textContent = '';
}

function isUpToDate({ field, scope, value }: Viewed): boolean {
  const isEditable = field.isConnected && !field.disabled && !field.readOnly;
  const dialog = field.closest('dialog');
  return isEditable && scope === scopeOf(field) && value === field.value && (!dialog || dialog.open);
}

function applyText(): void {
  if (!viewer || !viewed) return;
  const { input, status } = viewer;
  // The state is checked first, so a field that has changed is left untouched whatever was typed.
  if (!isUpToDate(viewed)) status.textContent = outOfDate;
  else if (!allows(viewed.field, input.value)) status.textContent = tooManyDecimals;
  else if (writeBack(viewed.field, input.value)) closeViewer();
  else {
    status.textContent = notANumber;
    // The attempt may have left the old number written in another way; without this the next
    // attempt would be taken for out of date.
    viewed.value = viewed.field.value;
  }
}

/** Without grouping points and with a comma as the mark, which no field can take for another number. */
function editingText(field: HTMLInputElement, text: string): string | null {
  // An empty text passes, so a number can be cleared.
  if (!isNumber(field) || !text.trim()) return text;
  // "12.345.678,5" becomes "12345678.5" and then "12345678,5".
  return plainDecimal(text)?.replace('.', ',') ?? null;
}

function canHold(field: HTMLInputElement, text: string): boolean {
  // The copy has the field's type and limits but none of its listeners, so a trial leaves the
  // editor alone. An input of type number, for one, empties itself when given "12,5", and the
  // comparison below notices that.
  const copy = field.cloneNode();
  if (!(copy instanceof HTMLInputElement)) return false;
  copy.value = text;
  return copy.value === text && copy.validity.valid;
}

/** Answers whether the field has taken the number over; otherwise it has its old one again. */
function writeBack(field: HTMLInputElement, text: string): boolean {
  const written = editingText(field, text);
  if (written === null || !canHold(field, written)) return false;
  // Taken before the first write, which replaces it.
  const old = editingText(field, field.value) ?? '';
  const write = (value: string): void => {
    field.value = value;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
  delete field.dataset.posOverwriteOriginal;
  delete field.dataset.posOverwriteSequence;
  write(written);
  // Listeners to the input event may have rewritten the text. Numbers are compared instead of
  // texts, so "12345678,5" shown as "12.345.678,5" counts as taken over, while a cut decimal
  // doesn't.
  if (isNumber(field) && parseNumber(field.value) !== parseNumber(written)) {
    write(old);
    return false;
  }
  // Sent only for a number that was kept; a refused one sends input events alone.
  field.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}

function buildViewer(): Viewer {
  const dialog = document.createElement('dialog');
  dialog.id = 'numericInputFullDialog';
  dialog.className = 'varno-action-dialog';
  dialog.setAttribute('aria-labelledby', 'numericInputFullTitle');
  setHtml(
    dialog,
    html`<form class="varno-action-card ask">
      <h2 id="numericInputFullTitle"></h2>
      <input class="box" id="numericInputFullValue" type="text" inputmode="decimal" autocomplete="off"
        aria-labelledby="numericInputFullTitle" aria-describedby="numericInputFullStatus" />
      <p id="numericInputFullStatus" role="status"></p>
      <footer>
        <button class="key" type="button" data-close>取消</button>
        <button class="key main" type="button" data-apply>应用</button>
      </footer>
    </form>`,
  );
  document.body.append(dialog);
  const part = <T extends HTMLElement>(selector: string): T => {
    const found = dialog.querySelector<T>(selector);
    if (!found) throw new Error(`The viewer has no ${selector}.`);
    return found;
  };
  const built: Viewer = {
    dialog,
    title: part('h2'),
    input: part('input'),
    status: part('p'),
    close: part('[data-close]'),
    apply: part('[data-apply]'),
  };
  built.input.addEventListener('beforeinput', checkInsertion);
  built.input.addEventListener('input', textChanged);
  built.input.addEventListener('compositionend', textChanged);
  built.close.addEventListener('click', closeViewer);
  built.apply.addEventListener('click', applyText);
  // Enter in a form's only text field submits it, which would load the page anew.
  part('form').addEventListener('submit', (event) => event.preventDefault());
  // Escape would close the dialog without noting the field, and the returning focus would open it
  // again; so it goes through `closeViewer` as well.
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault();
    closeViewer();
  });
  // This event arrives after the focus has gone back, so `returningTo` has done its work by now.
  dialog.addEventListener('close', () => {
    viewed = null;
    returningTo = null;
    scheduleFit();
  });
  return built;
}

function focused({ target: field }: FocusEvent): void {
  if (!isFittedInput(field)) return;
  fitInput(field);
  const isReturn = returningTo === field;
  // Cleared at the first focus of any fitted field, so that it excuses one return and no later
  // visit.
  returningTo = null;
  if (isReturn || field.dataset.numericInputOverflow !== 'true') return;
  requestAnimationFrame(() => {
    if (document.activeElement === field) openNumericInputViewer(field);
  });
}

/** Numbers of the product editor stay readable: smaller where they can, in a window of their own where they must. */
export function startNumberOverflow(): void {
  if (!isActive()) return;
  startNumberInputFit();
  document.addEventListener('focusin', focused);
  // A field that already has the focus sends no `focusin`, as after the viewer was closed; a click
  // still opens it.
  document.addEventListener('click', ({ target: field }) => {
    if (isFittedInput(field)) requestAnimationFrame(() => openNumericInputViewer(field));
  });
}
