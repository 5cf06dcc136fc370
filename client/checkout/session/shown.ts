import type { Cents } from '../../../contract/values';
import { isMissing } from '../../core/values/missing-value';
import { money } from '../../ui/numbers/amounts';

/** How the till writes amounts and times. */

/** "$ 1.234,56" */
export const formatMoney = (cents: Cents | null | undefined): string => money((cents ?? 0) / 100);

/** Long amounts are written smaller. */
export function moneyMagnitudeClass(cents: Cents): '' | 'outage-money-large' | 'outage-money-xlarge' {
  const pesos = Math.trunc(Math.abs(cents) / 100);
  if (pesos >= 1e9) return 'outage-money-xlarge';
  return pesos >= 1e6 ? 'outage-money-large' : '';
}

export function renderMoney(element: Element | null | undefined, cents: Cents): void {
  if (!element) return;
  element.textContent = formatMoney(cents);
  element.classList.remove('outage-money-large', 'outage-money-xlarge');
  const size = moneyMagnitudeClass(cents);
  if (size) element.classList.add(size);
}

const twoDigits = (number: number): string => String(number).padStart(2, '0');

/** "2025/03/05 14:07:09", by this device's clock. */
export function formatCheckoutTime(value: string | number | Date | null | undefined): string {
  if (isMissing(value)) return '—';
  const time = new Date(value);
  if (Number.isNaN(time.getTime())) return String(value);
  const day = [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('/');
  return `${day} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join(':')}`;
}

/** The state of the till's product data. */
export function setDataStatusChip(kind: string, title: string, detail: string): void {
  for (const chip of document.querySelectorAll('.outage-data-status')) {
    const [heading, line] = [document.createElement('b'), document.createElement('small')];
    heading.textContent = title;
    line.textContent = detail;
    chip.className = `outage-data-status ${kind}`;
    chip.replaceChildren(heading, line);
  }
}
