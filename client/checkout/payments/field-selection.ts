import { $ } from '../../core/dom';
import { paymentGrid } from './typed-payments';

/**
 * Whoever enters an amount types over the old one. Phones put their own caret into a field for a while after a touch, so
 * its text is selected again and again, until something is typed.
 */

const laterAttemptsMs = [0, 80, 180, 320];

let attempts: AbortController | null = null;

const isEditable = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement &&
  paymentGrid()?.contains(target) === true &&
  !target.disabled &&
  !target.readOnly;
const isDialogOpen = (): boolean => $('#outagePaymentDialog[open]') !== null;

let isHostEditing = false;

/** The phone app shows its own keys for amounts. */
function tellHost(isEditing: boolean): void {
  isHostEditing = isEditing;
  try {
    window.VarnoPaymentEntry?.setEditing?.(isEditing);
  } catch {
    // its usual keyboard serves as well
  }
}

function stopSelecting(): void {
  attempts?.abort();
  attempts = null;
}

function leave(): void {
  stopSelecting();
  // Asked for every press anywhere in the page.
  if (isHostEditing) tellHost(false);
}

function enter({ target: field }: Event): void {
  if (!isEditable(field)) return;
  tellHost(true);
  stopSelecting();
  attempts = new AbortController();
  const { signal } = attempts;
  const { value } = field;
  const select = (): void => {
    const isWaiting = !signal.aborted && isDialogOpen() && document.activeElement === field;
    if (isWaiting && isEditable(field) && field.value === value) field.select();
  };
  select();
  requestAnimationFrame(select);
  for (const wait of laterAttemptsMs) setTimeout(select, wait);
}

export function installPaymentInputSelection(): void {
  const grid = paymentGrid();
  if (!grid || grid.dataset.selectsAmounts) return;
  grid.dataset.selectsAmounts = 'true';
  for (const type of ['focusin', 'click']) grid.addEventListener(type, enter);
  for (const type of ['beforeinput', 'input', 'keydown', 'paste']) grid.addEventListener(type, stopSelecting);
  grid.addEventListener('focusout', leave);

  const leaveFor = ({ target }: Event): void => {
    if (!isEditable(target)) leave();
  };
  document.addEventListener('focusin', leaveFor);
  document.addEventListener('pointerdown', leaveFor);
  window.addEventListener('pagehide', leave);
  $('#outagePaymentDialog')?.addEventListener('close', leave);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) leave();
    else tellHost(isDialogOpen() && isEditable(document.activeElement));
  });
}
