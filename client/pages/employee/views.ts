import { $ } from '../../core/dom';

/** One thing at a time on the page: a long list of labels would bury the products below it. */

const places = { products: '#staffProducts', labels: '#labels', module: '#staffModule' } as const;
type StaffView = keyof typeof places;

/** `key` is the button that leads there. */
export function showStaffView(view: StaffView | null, key: Element | null = null): void {
  for (const [name, selector] of Object.entries(places)) $(selector)?.toggleAttribute('hidden', name !== view);
  for (const each of document.querySelectorAll('#staffModules .tab')) {
    each.classList.toggle('active', each === key);
    each.ariaCurrent = each === key ? 'page' : null;
  }
}

export const staffModuleKey = (module: string): HTMLElement | null =>
  $(`#staffModules [data-staff-module="${module}"]`);
export const labelsKey = (): HTMLElement | null => $('#staffLabels');

/** Its key has gone. The products have a word to say for themselves then. */
export const isShownViewClosed = (): boolean =>
  $('#staffProducts')?.hidden === true && $('#staffModules .tab.active')?.hidden === true;
