import { $, type Markup, setHtml } from '../../core/dom';

const views = ['lpPrinterHome', 'lpDeviceWizard', 'lpDeviceDetails'] as const;

/** The list of printers, the search for another one, or the settings of one of them. */
export function showView(shown: (typeof views)[number]): void {
  for (const id of views) {
    const view = $(`#${id}`);
    // On the phone the search is a part of the list.
    if (view) view.hidden = view.closest(`#${shown}`) === null;
  }
}

const drawn = new WeakMap<Element, string>();
const dataOf = (control: Element): string => JSON.stringify({ ...(control as HTMLElement).dataset });

/** Leaves the list alone while it says the same, and the focus with the printer that has it. */
export function drawOnce(list: Element | null, markup: Markup): void {
  if (!list || drawn.get(list) === markup.text) return;
  const focused = document.activeElement;
  const data = focused && list.contains(focused) ? dataOf(focused) : null;
  setHtml(list, markup);
  drawn.set(list, markup.text);
  if (data === null) return;
  const same = [...list.querySelectorAll<HTMLElement>('button, input')].find((control) => dataOf(control) === data);
  same?.focus({ preventScroll: true });
}

/** Who works by keyboard goes on from the printer whose settings were open. */
export function focusPrinter(id = ''): void {
  const printer = $(`[data-printer-profile="${CSS.escape(id)}"]`) ?? $('#lpAddDevice');
  printer?.focus({ preventScroll: true });
}
