/*
 * Brings the sign-in form on the page into line with one SignIn object. State flows one way: other
 * code changes the SignIn, then calls draw, which writes modes, cash, picker, help, status and the
 * submit key from it. tell is the short way to do both for a message. The mounted picker is the
 * one thing kept here between calls, because draw has to reach it without being handed it. Nothing
 * here talks to the server.
 */
import { $ } from '../../core/dom';
import { setWorking } from '../../ui/working-button';
import { shownCash, typedCash } from './entry-rules';
import type { Picker } from './picker';
import { blockReason, isOccupied, lockedCash, mayPress, presetCash, resumedId, type SignIn } from './sign-in';

/**
 * One for the whole module, so two sign-ins can't be drawn side by side. While it is null, draw
 * leaves the picker out.
 */
let picker: Picker | null = null;

/** The picker is drawn with the rest. */
export function drawWith(mounted: Picker | null): void {
  // The old picker goes first, taking its sheet, key and observers with it. Passing null just
  // clears up. Passing the picker already held would take it off the page, so each mount needs a
  // new one.
  picker?.remove();
  picker = mounted;
}

/** Shows the sign-in as it stands. */
export function draw(signIn: SignIn): void {
  const { fields, isSubmitting, context } = signIn;
  const all = $<HTMLFieldSetElement>('#cashierEntryFields');
  // A disabled fieldset shuts the controls inside it without touching their own disabled flags,
  // which drawModes and drawCash go on setting separately.
  if (all) all.disabled = isSubmitting;
  drawModes(signIn);
  drawCash(signIn);
  picker?.draw();
  drawHelp(signIn);
  drawStatus(signIn);
  const numberKey = fields.form.querySelector<HTMLButtonElement>('[data-entry-mode="number"]');
  // Before a context has been read the key stays usable; afterwards only a literal true keeps it
  // so, and a missing value disables it.
  if (numberKey) numberKey.disabled = context !== null && context.supports_cashier_number !== true;

  const submit = $<HTMLButtonElement>('#enterTill');
  if (!submit) return;
  const goesOn = resumedId(signIn) !== null && !context?.cashier_availability?.blocked_reason;
  submit.textContent = goesOn ? '验证并继续本班' : '验证并进入收银';
  // A press made while the list was being read is held in onceRead. The key shows as working then
  // too, though nothing has been submitted yet.
  setWorking(submit, isSubmitting || signIn.onceRead !== null);
  submit.disabled = !mayPress(signIn);
}

function drawModes({ fields, mode }: SignIn): void {
  for (const button of fields.form.querySelectorAll<HTMLElement>('[data-entry-mode]')) {
    button.ariaPressed = String(button.dataset.entryMode === mode);
  }
  for (const block of fields.form.querySelectorAll<HTMLElement>('[data-entry-block]')) {
    block.hidden = block.dataset.entryBlock !== mode;
  }
  // Disabled fields are exempt from the browser's form validation, so an empty field of the hidden
  // mode can't hold up the submit.
  fields.cashier.disabled = mode !== 'list';
  fields.number.disabled = mode !== 'number';
  fields.number.required = mode === 'number';
}

function drawCash(signIn: SignIn): void {
  const { fields, cashMode, manualCash, cashNote } = signIn;
  const [locked, preset] = [lockedCash(signIn), presetCash(signIn)];
  // A locked amount beats the chosen mode, and the preset counts only in its own mode. Null means
  // typed by hand. With 100000 cents locked, the field reads "1000,00" and is read-only.
  const fixed = locked ?? (cashMode === 'preset' ? preset : null);
  const shown = fixed === null ? manualCash : typedCash(fixed);
  // In manual mode the field is overwritten from manualCash, so that has to follow the typing
  // before anything draws, or typed digits are lost.
  if (fields.cash.value !== shown) fields.cash.value = shown;
  fields.cash.readOnly = fixed !== null;
  fields.cash.closest('.box')?.classList.toggle('off', fixed !== null);
  for (const button of fields.form.querySelectorAll<HTMLButtonElement>('[data-cash-mode]')) {
    button.ariaPressed = String(button.dataset.cashMode === cashMode);
    button.disabled = locked !== null || (button.dataset.cashMode === 'preset' && preset === null);
  }
  const note = $('#cashierCashNote');
  // An empty cashNote falls through to the standing explanation, so clearing the note is enough to
  // bring that back.
  if (note) note.textContent = cashNote || noteOf(signIn, locked, preset);
}

function noteOf({ formerCash, cashMode }: SignIn, locked: number | null, preset: number | null): string {
  if (locked !== null) return `沿用本班收银底金 ${shownCash(locked)}；交班前不能更改。`;
  if (formerCash !== undefined && cashMode === 'manual') return '填开班时的底金，后来收的现金会自动算上。';
  return preset === null ? '钱箱里现在有多少现金，就填多少。' : `门店底金：${shownCash(preset)}`;
}

/** Nobody can sign in: why, and the page where the owner changes that. */
function drawHelp(signIn: SignIn): void {
  const help = $('#cashierEntryHelp');
  const [text, key] = [help?.querySelector('p'), $('#openCashierPage')];
  if (!help || !text || !key) return;
  const isFirst = hasNoCashiers(signIn);
  // drawStatus already shows the waiting shift, so the help stays empty and hidden instead of
  // adding a second explanation.
  text.textContent = signIn.waitingShift ? '' : helpText(signIn);
  help.hidden = text.textContent === '';
  key.textContent = isFirst ? '添加收银员' : '打开收银员管理';
  key.classList.toggle('main', isFirst);
  // There is nobody to choose, and the list that says so isn't missing.
  $('#cashierEntryChoice')?.toggleAttribute('hidden', isFirst);
  const isShut = isFirst || Boolean(signIn.context?.cashier_availability?.blocked_reason);
  signIn.fields.form.classList.toggle('cashier-nobody', isShut);
}

/** Without a network an empty list only means that this device can check nobody's password. */
export const hasNoCashiers = ({ isRosterRead, roster, context }: SignIn): boolean =>
  isRosterRead && roster.length === 0 && !context?.offline_local;

function helpText(signIn: SignIn): string {
  if (hasNoCashiers(signIn)) return '这家店还没有收银员。店主或店长先添加一位，就能开始收银。';
  const { isRosterRead, roster, mode } = signIn;
  // every() is true for an empty list, hence the test of the length.
  const isFull = isRosterRead && roster.length > 0 && roster.every((cashier) => isOccupied(signIn, cashier));
  // Just for the list: a number may belong to somebody who isn't on it, and typedNumber lets such
  // a number through when no shift is resumed.
  if (mode === 'list' && isFull && resumedId(signIn) === null && !blockReason(signIn)) {
    return '所有收银员都已在其他设备开班。请先在那里交班，或请店主代为交班。';
  }
  const reason = blockReason(signIn);
  // Without a network the shift can't be closed: the advice alone would send them round in circles.
  const isWaitingForNetwork = signIn.context?.offline_local && resumedId(signIn) !== null;
  return reason && isWaitingForNetwork ? `${reason}${sharedShiftText}` : reason;
}

const sharedShiftText = '没有网络时还不能交班：先用本班收银员的密码登录，大家在本班接着收款。';

function drawStatus(signIn: SignIn): void {
  const { message, waitingShift, context, isReading } = signIn;
  const readAgain = $('#readCashiersAgain');
  if (readAgain) readAgain.hidden = isReading || (context !== null && !hasNoCashiers(signIn));
  const status = $('#cashierEntryStatus');
  if (!status) return;
  // A message covers the waiting shift; once its text is empty the waiting shift shows again.
  const text = message.text || waitingShift;
  status.textContent = text;
  status.hidden = !text;
  status.classList.toggle('is-error', message.isError);
}

/** Where one cashier alone can sign in, only the password is missing. Whoever has gone elsewhere stays there. */
export function leadToPassword(signIn: SignIn): void {
  const { form, password } = signIn.fields;
  const free = signIn.roster.filter((cashier) => !isOccupied(signIn, cashier));
  const isClear = free.length === 1 || resumedId(signIn) !== null;
  // Focus still on the list key counts as untouched. If it is anywhere else, the cashier has moved
  // on and keeps her place.
  const isUntouched = document.activeElement === form.querySelector('[data-entry-mode="list"]');
  if (isClear && isUntouched) password.focus({ preventScroll: true });
}

/**
 * Replaces the former message, and an omitted isError makes it a plain one. Drawing comes before
 * scrolling because a status line that is still hidden can't be scrolled to.
 */
export function tell(signIn: SignIn, text: string, isError = false): void {
  signIn.message = { text, isError };
  draw(signIn);
  // The phone's keyboard leaves room for little more than the password.
  if (isError) $('#cashierEntryStatus')?.scrollIntoView({ block: 'nearest' });
}
