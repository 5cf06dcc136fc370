/*
 * Amounts in cents and points in time become the text the till shows, and are written into the
 * page. Cents are divided by 100 just before formatting, while the size class is worked out from
 * the cents themselves. Elements are left alone when their text is already right, so the functions
 * can be called on each redraw.
 */
import type { Cents } from '../../../contract/values';
import { $ } from '../../core/dom';
import { isMissing } from '../../core/values/missing-value';
import { money } from '../../ui/numbers/amounts';

/** How the till writes amounts and times. */

/** "$ 1.234,56" */
export const formatMoney = (cents: Cents | null | undefined): string => money((cents ?? 0) / 100);

/** Long amounts are written smaller. */
export function moneyMagnitudeClass(cents: Cents): '' | 'outage-money-large' | 'outage-money-xlarge' {
  // Sign and cents don't count: 99,999,999 cents are 999,999 pesos and get no class, 100,000,000
  // are a million and get the large one.
  const pesos = Math.trunc(Math.abs(cents) / 100);
  if (pesos >= 1e9) return 'outage-money-xlarge';
  return pesos >= 1e6 ? 'outage-money-large' : '';
}

export function renderMoney(element: Element | null | undefined, cents: Cents, sign = ''): void {
  if (!element) return;
  writeOnce(element, sign + formatMoney(cents));
  markMagnitude(element, cents);
}

export function markMagnitude(element: Element, cents: Cents): void {
  const size = moneyMagnitudeClass(cents);
  // Both names are toggled, so an amount that has shrunk loses the class it had before.
  for (const name of ['outage-money-large', 'outage-money-xlarge']) element.classList.toggle(name, name === size);
}

/** The same text written again would be laid out again. */
export function writeOnce(element: Element | null, text: string): void {
  if (element && element.textContent !== text) element.textContent = text;
}

const twoDigits = (number: number): string => String(number).padStart(2, '0');

/** "2025/03/05 14:07:09", by this device's clock. */
export function formatCheckoutTime(value: string | number | Date | null | undefined): string {
  // Must come before the conversion, since `new Date(null)` is a valid date in 1970.
  if (isMissing(value)) return '—';
  const time = new Date(value);
  // Text that is no date is shown as it came, "yesterday" for example.
  if (Number.isNaN(time.getTime())) return String(value);
  const day = [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('/');
  return `${day} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join(':')}`;
}

/** The state of the till's product data. */
export function setDataStatusChip(kind: string, title: string, detail: string): void {
  const chip = $('#outageSettingsDataStatus');
  // The chip's text is that of its two children joined, hence the comparison with title and detail
  // together.
  if (!chip || (chip.classList.contains(kind) && chip.textContent === title + detail)) return;
  const [heading, line] = [document.createElement('b'), document.createElement('small')];
  heading.textContent = title;
  line.textContent = detail;
  // Replacing the whole class list also drops the previous kind.
  chip.className = `outage-data-status ${kind}`;
  chip.replaceChildren(heading, line);
}
