/*
 * Switches the label area between its sub-pages by marking one tab as selected and hiding the
 * other sections. Which one is open stands in the DOM alone, so no variable has to be kept in step
 * with it.
 */
import { $ } from '../../core/dom';

const subPages = ['print', 'templates', 'printers'] as const;
type LabelSubPage = (typeof subPages)[number];

const isSubPage = (name: unknown): name is LabelSubPage => subPages.some((page) => page === name);
const tabs = () => document.querySelectorAll<HTMLButtonElement>('#labelPrintSubnav [data-label-page]');

export const labelSubPage = (name: LabelSubPage): HTMLElement | null => $(`#labels [data-label-section="${name}"]`);

/** Somebody is looking at it. */
export const isLabelPageShown = (): boolean =>
  $('#labels')?.matches('.active:not([hidden])') === true && document.visibilityState === 'visible';

/** Any other name opens the page that prints. */
export function switchLabelPage(name: string, { focus = false } = {}): void {
  const shown = isSubPage(name) ? name : 'print';
  for (const tab of tabs()) {
    const isShown = tab.dataset.labelPage === shown;
    tab.ariaSelected = String(isShown);
    // The Tab key reaches the open tab alone; the others, at -1, can still be focused by script.
    tab.tabIndex = isShown ? 0 : -1;
    tab.classList.toggle('active', isShown);
    if (isShown && focus) tab.focus();
  }
  for (const subPage of subPages) {
    const section = labelSubPage(subPage);
    if (section) section.hidden = subPage !== shown;
  }
}
