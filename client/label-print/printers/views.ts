import { $, type Markup, setHtml } from '../../core/dom';

const views = ['lpPrinterHome', 'lpDeviceWizard', 'lpDeviceDetails'] as const;

/** The list of printers, the search for another one, or the settings of one of them. */
export function showView(shown: (typeof views)[number]): void {
  for (const id of views) {
    const view = $(`#${id}`);
    if (view) view.hidden = id !== shown;
  }
}

const drawn = new WeakMap<Element, string>();
const dataOf = (control: Element): string => JSON.stringify({ ...(control as HTMLElement).dataset });

/** Leaves the list alone while it says the same, and the focus with the printer that has it. */
export function drawDevices(list: Element | null, markup: Markup): void {
  if (!list || drawn.get(list) === markup.text) return;
  const focused = document.activeElement;
  const data = focused && list.contains(focused) ? dataOf(focused) : null;
  setHtml(list, markup);
  drawn.set(list, markup.text);
  if (data === null) return;
  const same = [...list.querySelectorAll<HTMLElement>('button, input')].find((control) => dataOf(control) === data);
  same?.focus({ preventScroll: true });
}
