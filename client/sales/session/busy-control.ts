import { html, setHtml } from '../../core/dom';

/** Each shows that something is being read, and answers how to take that back. */

export function showChartBusy(chart: Element): () => void {
  chart.setAttribute('aria-busy', 'true');
  return () => chart.removeAttribute('aria-busy');
}

export function showSpinner(spinner: HTMLElement): () => void {
  spinner.hidden = false;
  return () => {
    spinner.hidden = true;
  };
}

const before = new Map<HTMLButtonElement, () => void>();

/** A second query takes the busy button over: what stood there before the first comes back after the last. */
export function showButtonBusy(button: HTMLButtonElement): () => void {
  if (!before.has(button)) before.set(button, rememberButton(button));
  const { width } = button.getBoundingClientRect();
  if (width > 0) button.style.width = button.style.minWidth = `${width}px`;
  button.classList.add('report-query-button', 'is-querying');
  button.disabled = true;
  button.setAttribute('aria-busy', 'true');
  setHtml(button, html`<span class="busy-ring"></span><span class="visually-hidden">正在查询…</span>`);
  return () => {
    before.get(button)?.();
    before.delete(button);
  };
}

function rememberButton(button: HTMLButtonElement): () => void {
  const content = [...button.childNodes];
  const { disabled } = button;
  const { width, minWidth } = button.style;
  return () => {
    button.replaceChildren(...content);
    button.disabled = disabled;
    Object.assign(button.style, { width, minWidth });
    button.classList.remove('is-querying');
    button.removeAttribute('aria-busy');
  };
}
