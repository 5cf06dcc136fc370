import { showNativeKeyboard } from '../../core/host/keyboard';
import { selectForOverwriting } from '../numbers/overwrite';
import { openFeeCalculator } from './calculator';
import { feeCell, feeField, mayOpenCalculator } from './fee-field';

/** One tap on the fee goes into its field, two open the calculator. */

const doubleTapMs = 350;

let single: ReturnType<typeof setTimeout> | undefined;

export function forgetTap(): void {
  clearTimeout(single);
  single = undefined;
}

const isReuseKey = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('[data-fee-reuse]') !== null;

/** The cursor waits for the second tap: else the keyboard would open and move the page under the finger. */
function holdFocus(event: MouseEvent): void {
  const isInField = document.activeElement === feeField();
  if (mayOpenCalculator() && !isInField && !isReuseKey(event.target)) event.preventDefault();
}

function enterField(): void {
  forgetTap();
  const field = feeField();
  if (!field) return;
  field.focus();
  // The tap didn't place the caret, so what is typed replaces the fee.
  selectForOverwriting(field);
  showNativeKeyboard('total_fee_percent');
}

function countTap(event: MouseEvent): void {
  if (!mayOpenCalculator() || isReuseKey(event.target)) return;
  // The caption would put the cursor into the field at once.
  event.preventDefault();
  if (single !== undefined) {
    forgetTap();
    openFeeCalculator();
    return;
  }
  const focused = document.activeElement;
  single = setTimeout(() => {
    single = undefined;
    if (mayOpenCalculator() && document.activeElement === focused) enterField();
  }, doubleTapMs);
}

export function startFeeTaps(): void {
  const cell = feeCell();
  cell?.addEventListener('mousedown', holdFocus);
  cell?.addEventListener('click', countTap);
  // Who types right after the click means this field, not the price that the cursor is still in.
  document.addEventListener(
    'keydown',
    () => {
      if (single !== undefined && mayOpenCalculator()) enterField();
    },
    true,
  );
}
