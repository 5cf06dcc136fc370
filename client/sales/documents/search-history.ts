/*
 * Draws the list of earlier searches into its menu, or a line saying there are none, and opens or
 * closes that menu.
 */
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';

/** What was looked for in the details before; the product inquiry keeps the same list. */

const toggle = (): HTMLElement | null => $('#salesDetailsSearchHistoryToggle');
const menu = (): HTMLElement | null => $('#salesDetailsSearchHistoryMenu');

export function renderSalesDetailsSearchHistory(): void {
  const entries = services.readSearchHistory();
  const options = entries.map(
    (entry) =>
      html`<button class="search-history-option" type="button" role="option" aria-selected="false" data-history-query="${entry}">${entry}</button>`,
  );
  setHtml(menu(), entries.length > 0 ? html`${options}` : html`<p class="search-history-empty">还没有搜索记录</p>`);
  toggle()?.classList.toggle('has-history', entries.length > 0);
}

/**
 * Opening doesn't draw the entries; they are as fresh as the last rendering. The toggle and the
 * search field both report the state to assistive technology, so they have to change together.
 */
export function setSalesDetailsSearchHistoryOpen(isOpen: boolean): void {
  const controls = [toggle(), $('#salesDetailsProductSearch')];
  menu()?.classList.toggle('hidden', !isOpen);
  for (const control of controls) control?.setAttribute('aria-expanded', String(isOpen));
}
