/*
 * Draws the search methods as rows that can be ticked and dragged, and reads them back from the
 * document. The rows are the draft, so nothing is stored here; whoever saves the dialog takes the
 * result of reading.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import type { DetailSearchMethod } from '../services';
import { normalizeSearchMethods } from './methods';

/** Which ways to search are offered, and in which order; kept once the dialog is saved. */

const rows = (): HTMLElement | null => $('#salesDetailsSearchMethodRows');

export function renderSearchSettings(methods: readonly DetailSearchMethod[]): void {
  const options = methods.map(
    ({ key, label, visible }) => html`<div class="detail-search-option" data-search-key="${key}">
      <label class="tick"><input type="checkbox" aria-label="${label}"${visible && rawHtml(' checked')}><i>${rawHtml(icon('check'))}</i></label>
      <span class="detail-search-name" role="button" tabindex="0" title="${label}" aria-label="长按拖动 ${label}">${label}</span>
    </div>`,
  );
  setHtml(rows(), html`${options}`);
  window.VarnoReorder?.bind(rows(), {
    row: '.detail-search-option',
    handle: '.detail-search-name',
    ticks: true,
    key: ({ dataset }) => dataset.searchKey ?? '',
    canStart: (row) => row.closest('dialog[open]') !== null,
  });
}

/**
 * Document order becomes the order of the methods. Normalizing also holds when every row is
 * unticked: barcode comes back visible. Where there are no rows at all, the defaults are returned.
 */
export function readSearchSettings(): DetailSearchMethod[] {
  const options = [...(rows()?.querySelectorAll<HTMLElement>('[data-search-key]') ?? [])];
  return normalizeSearchMethods(
    options.map((option) => ({
      key: option.dataset.searchKey,
      visible: option.querySelector('input')?.checked === true,
    })),
  );
}
