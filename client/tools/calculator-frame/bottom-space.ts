import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { isTextField, visibleArea } from './fields';

/** The room under the calculator, so that even a short one can be scrolled up to the top. */
const space = { height: 0, windowWidth: 0, isMeasured: false };

const panel = (): HTMLElement | null => $('#boxCalculator');
const tabs = (): HTMLElement | null => $('#toolsSubnav');

export const isCalculatorShown = (): boolean =>
  panel()?.classList.contains('active') === true && tabs()?.classList.contains('hidden') === false;

function safeAreaProbe(): HTMLElement {
  const present = $('.calculator-safe-area');
  if (present) return present;
  const probe = document.createElement('div');
  probe.className = 'calculator-safe-area';
  probe.ariaHidden = 'true';
  document.body.append(probe);
  return probe;
}

/** Bars that stay at the top while the page scrolls hide what is below them. */
function belowFixedBars(top: number, anchor: DOMRect): number {
  let line = top;
  for (const bar of document.querySelectorAll('.topbar, [data-calculator-fixed-top]')) {
    const { left, right, top: barTop, bottom } = bar.getBoundingClientRect();
    const isAbove = left < anchor.right && right > anchor.left && barTop <= top + 1;
    const stays = ['fixed', 'sticky'].includes(getComputedStyle(bar).position);
    if (isAbove && stays) line = Math.max(line, bottom);
  }
  return line;
}

/** Where the page stands when the calculator's keys are at the top: in the phone app without the bar of tools. */
export function anchorTop(): number {
  const inApp = isAndroidApp();
  const anchor = (inApp ? $('.box-calculator-mode-grid') : null) ?? tabs();
  if (!anchor) return 0;
  const inset = inApp ? 0 : Number.parseFloat(getComputedStyle(safeAreaProbe()).paddingTop);
  const box = anchor.getBoundingClientRect();
  return Math.max(0, scrollY + box.top - belowFixedBars(visibleArea().top + inset, box));
}

function measure(calculator: HTMLElement): void {
  const inset = Number.parseFloat(getComputedStyle(safeAreaProbe()).paddingBottom);
  const contentBottom = scrollY + calculator.getBoundingClientRect().bottom - space.height;
  const needed = Math.max(0, Math.ceil(anchorTop() + visibleArea().height + inset - contentBottom));
  space.isMeasured = true;
  space.windowWidth = innerWidth;
  if (Math.abs(needed - space.height) <= 0.5) return;
  space.height = needed;
  calculator.style.setProperty('--calculator-bottom-space', `${needed}px`);
}

/** While somebody types, only turning the phone changes it: the keyboard comes and goes. */
export function updateBottomSpace(): void {
  const calculator = panel();
  if (!calculator) return;
  const isShown = isCalculatorShown();
  document.body.classList.toggle('calculator-entry-active', isShown);
  if (!isShown) {
    calculator.style.removeProperty('--calculator-bottom-space');
    Object.assign(space, { height: 0, isMeasured: false });
    return;
  }
  const isTurned = Math.abs(innerWidth - space.windowWidth) >= 1;
  if (!space.isMeasured || isTurned || !isTextField(document.activeElement)) measure(calculator);
}

export const measureBottomSpaceOnce = (): void => {
  if (!space.isMeasured) updateBottomSpace();
};
