import { consolePanel } from '../console-state/place';

/** Long amounts get smaller, so that the column stays narrow and the titles beside it can be read. */

const largest = 18;
const smallest = 8;
const narrowWindow = 350;

interface Measured {
  readonly side: HTMLElement;
  readonly amount: HTMLElement;
  readonly rowWidth: number;
  readonly textWidth: number;
}

/** How wide an amount may be, which at its largest is `textWidth`. */
export function widthLimit(windowWidth: number, rowWidth: number, textWidth: number): number {
  const share = rowWidth * 0.48;
  if (windowWidth > narrowWindow) return Math.min(windowWidth * 0.4, 160, share);
  // At its smallest it still fits
  return Math.min(share, Math.max(95, (textWidth * smallest) / largest + 2));
}

export function fittingSize(limit: number, textWidth: number): number {
  const size = (largest * (limit - 1)) / Math.max(1, textWidth);
  return Math.floor(Math.min(largest, Math.max(smallest, size)) * 10) / 10;
}

function widthOfText(element: HTMLElement): number {
  const text = document.createRange();
  text.selectNodeContents(element);
  return text.getBoundingClientRect().width;
}

const write = (element: HTMLElement, property: string, value: string): void => {
  if (element.style.getPropertyValue(property) !== value) element.style.setProperty(property, value);
};

/** Measures all of them before it writes: each change in between would lay the list out anew. */
function fitAmounts(panel: HTMLElement): void {
  const amounts = [...panel.querySelectorAll<HTMLElement>('.mp-activity-side > .mp-activity-amount')];
  for (const amount of amounts) amount.style.fontSize = `${largest}px`;
  const measured = amounts.flatMap((amount): Measured[] => {
    const side = amount.parentElement;
    const rowWidth = amount.closest('.mp-activity-row')?.clientWidth ?? 0;
    return side && rowWidth > 0 ? [{ side, amount, rowWidth, textWidth: widthOfText(amount) }] : [];
  });
  for (const { side, amount, rowWidth, textWidth } of measured) {
    const limit = widthLimit(innerWidth, rowWidth, textWidth);
    write(side, 'max-width', `${limit}px`);
    write(amount, 'font-size', `${fittingSize(limit, textWidth)}px`);
  }
}

function arrange(panel: HTMLElement): void {
  for (const grid of panel.querySelectorAll('.mp-main-grid')) {
    grid.classList.toggle('mp-activity-grid', grid.querySelector('.mp-activity-list') !== null);
  }
  fitAmounts(panel);
}

/** After every drawing of the list, and whenever it gets wider or narrower. */
export function keepAmountsFitting(): void {
  const panel = consolePanel();
  if (!panel) return;
  let isWaiting = false;
  const schedule = (): void => {
    if (isWaiting) return;
    isWaiting = true;
    requestAnimationFrame(() => {
      isWaiting = false;
      arrange(panel);
    });
  };
  new MutationObserver(schedule).observe(panel, { childList: true, subtree: true });
  new ResizeObserver(schedule).observe(panel);
  window.addEventListener('resize', schedule);
  schedule();
}
