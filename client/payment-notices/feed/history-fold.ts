/*
 * Keeps a fold button in front of the list of movements and brings its state and texts up to date.
 * `showFold` marks the panel first, then has the button found or built, so the panel keeps the
 * state even while no list is drawn.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { consolePanel } from '../console-state/place';

/** The key that unfolds the phone's list of movements. */

function placeToggle(): HTMLElement | null {
  const grid = $('#mpViewContent .mp-main-grid');
  if (!grid) return null;
  grid.id = 'mpHistoryRecords';
  grid.setAttribute('role', 'region');
  grid.setAttribute('aria-label', '流水记录');
  // A button still in the page is reused, so repeated calls don't add a second one with the same
  // id.
  const present = $('#mpHistoryToggle');
  if (present) return present;
  const toggle = document.createElement('button');
  toggle.type = 'button';
  toggle.id = 'mpHistoryToggle';
  toggle.className = 'card mp-history-toggle';
  toggle.setAttribute('aria-controls', grid.id);
  setHtml(
    toggle,
    html`<b>流水</b><span class="mp-history-count"></span><span class="mp-history-action"></span>${rawHtml(icon('down', 'small'))}`,
  );
  grid.before(toggle);
  return toggle;
}

function write(element: Element | null, text: string): void {
  // Equal text is left alone, so repeated drawing doesn't replace the text node.
  if (element && element.textContent !== text) element.textContent = text;
}

/** `isCounted`: the sums on the screen are those of the chosen filters. */
export function showFold(expanded: boolean, isCounted: boolean): void {
  consolePanel()?.classList.toggle('mp-history-expanded', expanded);
  const toggle = placeToggle();
  if (!toggle) return;
  toggle.setAttribute('aria-expanded', String(expanded));
  const count = $('.mp-records-count')?.textContent?.trim() ?? '';
  // A count from other filters would mislead, so dots stand in for it.
  write(toggle.querySelector('.mp-history-count'), isCounted ? count : '…');
  write(toggle.querySelector('.mp-history-action'), expanded ? '收起' : '展开');
}
