/*
 * Draws the kept choice as rows, lets the user tick and reorder them, and reads them back when
 * saving. The document is the only place where the draft lives, so drawing the rows again discards
 * it. Opening has to come before saving, because it notes the scope to which the draft belongs.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { readSearchSettings, renderSearchSettings } from '../detail-search/settings';
import type { SalesDetailExtras } from '../services';
import { detailExtras, detailExtrasScope, keepDetailExtras, normalizeDetailExtras } from './kept';

/** The dialog in which the user arranges the cards. Its rows hold the draft: nothing is kept before it is saved. */

const rows = (): HTMLElement | null => $('#salesDetailsColumnSettingsRows');

/**
 * Compared again at saving, so that a draft made for one shop can't be written over the choice of
 * another.
 */
let openedUnder = '';

function renderDraft({ fields, searchMethods }: SalesDetailExtras): void {
  renderSearchSettings(searchMethods);
  const extraRows = fields.map(
    ({ key, label, visible }) => html`<div class="sales-detail-extra-row" data-extra-key="${key}">
      <label class="tick"><input type="checkbox" data-extra-check="${key}"${visible && rawHtml(' checked')}><i>${rawHtml(icon('check'))}</i><span>${label}</span></label>
      <span class="detail-extra-drag" data-extra-drag role="button" tabindex="0" aria-label="长按拖动 ${label}">${rawHtml(icon('drag', 'small'))}</span>
    </div>`,
  );
  setHtml(rows(), html`${extraRows}`);
  window.VarnoReorder?.bind(rows(), {
    row: '.sales-detail-extra-row',
    handle: '.detail-extra-drag',
    key: ({ dataset }) => dataset.extraKey ?? '',
    canStart: (row) => row.closest('dialog[open]') !== null,
  });
}

export function openDetailSettings(): boolean {
  openedUnder = detailExtrasScope();
  renderDraft(detailExtras());
  return true;
}

/** Throws with a message for the user. */
export function saveDetailSettings(): void {
  if (openedUnder !== detailExtrasScope()) throw new Error('数据库或账号已切换，请重新打开设置');
  // The rows are found in document order, which is how a drag becomes the new order of the fields.
  const ticks = [...(rows()?.querySelectorAll<HTMLInputElement>('[data-extra-check]') ?? [])];
  // The rows give keys and ticks alone; normalizing adds label and source from the known fields.
  // The font size has no row here and is carried over from what is kept.
  keepDetailExtras(
    normalizeDetailExtras({
      fontSize: detailExtras().fontSize,
      searchMethods: readSearchSettings(),
      fields: ticks.map(({ dataset, checked }) => ({ key: dataset.extraCheck, visible: checked })),
    }),
  );
}

export function startDetailSettings(): void {
  $('#resetSalesDetailsTableSettings')?.addEventListener(
    'click',
    (event) => {
      // The table's own settings would be removed at once.
      event.stopImmediatePropagation();
      // Without an argument this gives the first arrangement. It replaces the draft only; the kept
      // choice changes at the next save.
      renderDraft(normalizeDetailExtras());
    },
    { capture: true },
  );
}
