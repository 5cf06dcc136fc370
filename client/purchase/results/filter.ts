/*
 * Draws the bar for the limit, keeps the limit on the device and starts a new load of the results
 * when it changes. Typing goes through a pause, while Enter and the two buttons apply at once.
 * Neither way hands the limit over: the load calls commit, which reads the field, stores what it
 * finds and returns it. Where the bar isn't drawn, commit uses the stored limit instead.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { hasPhoneShell, isAndroidApp, isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { readText, storedKeys, writeText } from '../../core/storage';
import { initialThreshold, parseThreshold } from '../results-offers/reference-cost';

/** How many percent above the reference cost an offer may lie to be shown. */

const storageKey = 'varno.purchase-reference-limit.v1';
const typingPauseMs = 300;

/**
 * Counts applications and keystrokes alike, so a failure is told only while nothing newer has
 * happened. If application 1 is running and a key makes this 2, an error from 1 stays silent.
 */
let applies = 0;
let pause: ReturnType<typeof setTimeout> | undefined;

/**
 * Looked up at every call, because the field doesn't exist until the bar is drawn.
 */
const input = (): HTMLInputElement | null => $<HTMLInputElement>('#purchaseReferenceLimit');

/** An empty text stands for no limit; a device that has kept nothing has the usual one. */
const storedLimit = (): number | null =>
  initialThreshold(storedKeys(storageKey).includes(storageKey) ? readText(storageKey) : null);

function say(text: string): void {
  const line = $('.pa-reference-message');
  if (line) line.textContent = text;
}

export function commit(): number | null {
  const field = input();
  // A number field is empty when it can't read what was typed.
  const limit = field ? parseThreshold(field.validity.badInput ? 'x' : field.value) : storedLimit();
  // No limit is stored as an empty text instead of removing the key, since a missing key would
  // bring back the usual limit at the next start.
  const isKept = writeText(storageKey, limit === null ? '' : String(limit));
  // The limit still holds for this load; it is just not there the next time.
  if (!isKept) say('这台设备存不下筛选条件，下次打开要重新填写');
  return limit;
}

async function apply(): Promise<void> {
  // Enter or a button during the pause would otherwise be followed by a second load when the timer
  // runs out.
  clearTimeout(pause);
  const own = ++applies;
  say('');
  try {
    await services.loadResults();
  } catch (error) {
    if (own === applies) say(connectionErrorText(error));
  }
}

function applyAfterPause(): void {
  clearTimeout(pause);
  // Moves the count before the pause ends, so an error of the load under way doesn't appear while
  // someone is typing.
  applies++;
  pause = setTimeout(() => void apply(), typingPauseMs);
}

const bar = (limit: number | null) => html`<div class="pa-reference-filter" role="group" aria-label="按进价差异筛选">
  <label for="purchaseReferenceLimit">进价差异 ≤</label>
  <span class="box"><input type="number" id="purchaseReferenceLimit" step="any" inputmode="decimal" placeholder="如 -10、0、5" aria-describedby="purchaseReferenceHint" value="${limit}"><i class="unit">%</i></span>
  <button class="key" type="button" data-reference-apply>应用筛选</button>
  <button class="key bare" type="button" data-reference-clear>清除</button>
  <span class="pa-reference-message" role="status"></span>
</div>`;

/** In a browser the limit holds too, but can't be changed. */
export function startReferenceFilter(): void {
  const place = $('#purchaseResultsFilters');
  // A field that is already there means the bar was drawn before; drawing it again would lose what
  // was typed.
  if (!place || input() || !(isAndroidApp() || isWindowsFullCatalogMode() || hasPhoneShell())) return;
  setHtml(place, bar(storedLimit()));
  const field = input();
  field?.addEventListener('input', applyAfterPause);
  field?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    // Enter in a field that belongs to a form would also submit the form.
    event.preventDefault();
    void apply();
  });
  place.querySelector('[data-reference-apply]')?.addEventListener('click', () => void apply());
  place.querySelector('[data-reference-clear]')?.addEventListener('click', () => {
    // Setting the value from code fires no input event, so the load has to be started by hand.
    if (field) field.value = '';
    void apply();
  });
}
