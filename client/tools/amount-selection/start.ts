import {
  activateField,
  activeField,
  canBeSelected,
  isAmountField,
  onRelease,
  releaseActiveField,
  releaseField,
  releaseIfUnusable,
} from './active-field';
import { dropSelected, selectAmount, startFirstKey } from './first-key';

const furthestMove = 8;
const longestTap = 500;

interface Press {
  readonly field: HTMLInputElement;
  readonly x: number;
  readonly y: number;
  readonly at: number;
  /** A drag or a long press: the system does with it what it always does. */
  isNoTap: boolean;
}

let press: Press | null = null;
/** Where the system has selected something itself; until the next real tap that counts. */
let suppressed: HTMLInputElement | null = null;

function selectAll(field: HTMLInputElement): void {
  const isWanted = (): boolean => canBeSelected(field) && document.activeElement === field && suppressed !== field;
  if (!isWanted()) return;
  activateField(field);
  selectAmount(field, isWanted);
}

function pressed({ target, button, clientX: x, clientY: y, timeStamp: at }: PointerEvent): void {
  if (activeField() !== target) releaseActiveField();
  press = null;
  // The right button opens a menu, to paste from: what it pastes replaces the amount too.
  if (!isAmountField(target) || button !== 0) return;
  dropSelected(target);
  press = { field: target, x, y, at, isNoTap: false };
  activateField(target);
}

function moved({ clientX, clientY }: PointerEvent): void {
  if (!press || Math.max(Math.abs(clientX - press.x), Math.abs(clientY - press.y)) <= furthestMove) return;
  press.isNoTap = true;
  dropSelected(press.field);
}

function lifted({ target, timeStamp }: PointerEvent): void {
  if (press?.field === target && timeStamp - press.at >= longestTap) press.isNoTap = true;
}

function cancelled(): void {
  if (press) dropSelected(press.field);
  press = null;
}

/** The menu of a long press comes with a selection of its own. */
function selectedBySystem({ target, pointerType }: PointerEvent): void {
  if (pointerType === 'mouse' || !isAmountField(target) || !canBeSelected(target)) return;
  if (press?.field === target) press.isNoTap = true;
  suppressed = target;
  dropSelected(target);
}

function focused({ target }: FocusEvent): void {
  if (!isAmountField(target)) releaseActiveField();
  // What was pressed may still be dragged: the tap decides.
  else if (press?.field !== target) selectAll(target);
}

function left({ target }: FocusEvent): void {
  if (target instanceof HTMLInputElement && (isAmountField(target) || target === activeField())) releaseField(target);
}

function clicked({ target: field }: MouseEvent): void {
  if (!isAmountField(field)) return;
  const own = press?.field === field ? press : null;
  press = null;
  if (own?.isNoTap) return;
  if (suppressed === field) {
    if (!own) return;
    suppressed = null;
  }
  selectAll(field);
}

/** A tap on an amount selects all of it, ready to be typed over; a drag and a long press do what they always do. */
export function startAmountSelection(): void {
  onRelease((field) => {
    dropSelected(field);
    if (suppressed === field) suppressed = null;
    if (press?.field === field) press = null;
  });
  document.addEventListener('pointerdown', pressed, true);
  document.addEventListener('pointermove', moved, true);
  document.addEventListener('pointerup', lifted, true);
  document.addEventListener('pointercancel', cancelled, true);
  document.addEventListener('contextmenu', selectedBySystem, true);
  document.addEventListener('focusin', focused);
  document.addEventListener('focusout', left);
  document.addEventListener('click', clicked);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) releaseActiveField();
  });
  window.addEventListener('pagehide', releaseActiveField);
  window.addEventListener('resize', releaseIfUnusable);
  startFirstKey();
}
