import { isAndroidApp } from '../../core/host/mode';
import { boxCalculatorKeyboardScrollDelta } from './metrics';

const keyboardOpensMs = 160;

function alignInput(input: HTMLElement): void {
  if (document.activeElement !== input) return;
  const top = boxCalculatorKeyboardScrollDelta(input.getBoundingClientRect(), window.visualViewport, innerHeight);
  if (top) window.scrollBy({ top, behavior: 'instant' });
}

/** Once the page has been drawn, and again when the keyboard may have opened. */
function scheduleBoxCalculatorInputAlignment(input: HTMLElement): void {
  requestAnimationFrame(() => requestAnimationFrame(() => alignInput(input)));
  setTimeout(() => alignInput(input), keyboardOpensMs);
}

/** After the focus has moved on to this field. In the phone app the page's own way of following the keyboard does it. */
export function keepInView(input: HTMLElement): void {
  const layout = window.VarnoCalculatorEntryLayout;
  if (layout && isAndroidApp()) layout.alignFocused();
  else {
    input.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    scheduleBoxCalculatorInputAlignment(input);
  }
}

/** The keyboard opens after the field has been tapped, and a turned phone has room elsewhere. */
export function followKeyboard(panel: HTMLElement): void {
  const align = (): void => {
    const field = document.activeElement;
    if (field instanceof HTMLInputElement && panel.contains(field) && !isAndroidApp()) alignInput(field);
  };
  window.addEventListener('resize', align);
  window.visualViewport?.addEventListener('resize', align);
}
