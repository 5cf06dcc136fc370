import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { type NumberStyle, rateAmountReading } from './amounts';

/** More than this doesn't stand beside another amount on a phone, however small. */
const longestLine = 20;
const readingLine = '.rate-amount-reading, .dolar-result-reading';

/** The result, and below it the same amount in words. */
export function renderRateAmount(output: HTMLElement | null, text: string, style?: NumberStyle): void {
  if (!output) return;
  output.textContent = text;
  output.classList.toggle('is-long', text.length > longestLine);
  const reading = output.nextElementSibling;
  if (reading?.matches(readingLine)) reading.textContent = rateAmountReading(text, style);
}

/** Says in place of a result why there is none. */
export function renderNoRateAmount(output: HTMLElement | null, reason = ''): void {
  renderRateAmount(output, '—');
  const reading = output?.nextElementSibling;
  if (reading?.matches(readingLine)) reading.textContent = reason;
}

export function setRateRefreshLoading(button: HTMLButtonElement | null, isLoading: boolean, label = '正在刷新…'): void {
  button?.classList.toggle('is-loading', isLoading);
  button?.setAttribute('aria-busy', String(isLoading));
  const text = isLoading ? label : '刷新汇率';
  setHtml(button, html`${rawHtml(icon('refresh', 'small'))}<span>${text}</span>`);
}

/** The line that says what went wrong; without a text there is none. */
export function showRateProblem(line: HTMLElement | null, text = '', detail = ''): void {
  if (!line) return;
  line.textContent = text;
  line.title = detail;
  line.hidden = text === '';
  line.classList.toggle('is-error', text !== '');
}

/** The keys that say in which currency an amount is typed. */
export function markInputCurrency(calculator: 'dolar' | 'yuan' | 'cross', currency: string): void {
  const attribute = `data-${calculator}-currency`;
  for (const button of document.querySelectorAll(`[${attribute}]`)) {
    const isChosen = button.getAttribute(attribute) === currency;
    button.classList.toggle('active', isChosen);
    button.setAttribute('aria-pressed', String(isChosen));
  }
}

export function chosenSource(group: string): string | undefined {
  return $<HTMLInputElement>(`input[name="${group}"]:checked`)?.value;
}

export function markChosenSource(group: string): void {
  for (const choice of document.querySelectorAll<HTMLInputElement>(`input[name="${group}"]`))
    choice.closest('.chip')?.classList.toggle('active', choice.checked);
}
