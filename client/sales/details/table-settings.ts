/*
 * Fills the settings form from the current preferences, and on saving turns its rows back into
 * columns, stores them and redraws the table. The order of the rows in the document is the order
 * of the columns, so moving a row is all it takes to move a column. Where
 * window.VarnoSalesDetailCards exists, filling and saving are handed to it. Field names contain
 * the column key, which ties each input to its column.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { removeStored } from '../../core/storage';
import { moveColumnRow } from '../../ui/columns/setting-rows';
import { icon } from '../../ui/look/icons';
import type { SalesTableColumn } from '../documents/preferences';
import { salesDetailsTablePreferenceKey } from '../session/scope';
import {
  changedColumn,
  defaultSalesDetailsTablePreferences,
  keepSalesDetailsTablePreferences,
  limitedBodySize,
  limitedHeaderSize,
} from './preferences';
import { renderSalesDetailsTable, salesDetailsTablePreferences } from './table';

/** The dialog in which the user arranges the sold lines: their cards, or the table where there are none. */

const rows = (): HTMLElement | null => $('#salesDetailsColumnSettingsRows');

/**
 * namedItem can also give null or a list of controls that share a name; both come back as null,
 * and callers treat the field as absent.
 */
function field(name: string): HTMLInputElement | null {
  const control = $<HTMLFormElement>('#salesDetailsTableSettingsForm')?.elements.namedItem(name);
  return control instanceof HTMLInputElement ? control : null;
}

/**
 * The key in the row and in the three input names is what saving looks up, so they must change
 * together. The limits in the markup match those in the preferences, which are applied again on
 * saving.
 */
function settingRow({ key, original, label, width, visible }: SalesTableColumn): Markup {
  return html`<div class="inquiry-column-setting-row" data-column-key="${key}">
    <label class="tick"><input type="checkbox" name="column_visible_${key}"${visible && rawHtml(' checked')}><i>${rawHtml(icon('check'))}</i>${original}</label>
    <input class="box" type="text" name="column_label_${key}" value="${label}" maxlength="30" aria-label="${original}的表头文字">
    <input class="box" type="number" name="column_width_${key}" value="${width}" min="45" max="500" aria-label="${original}的列宽">
    <button class="key bare icon-only" type="button" data-column-move="-1" aria-label="${original}上移">${rawHtml(icon('up', 'small'))}</button>
    <button class="key bare icon-only" type="button" data-column-move="1" aria-label="${original}下移">${rawHtml(icon('down', 'small'))}</button>
    <span class="inquiry-drag-handle" aria-label="调整“${original}”的顺序">${rawHtml(icon('drag', 'small'))}</span>
  </div>`;
}

export function renderSalesDetailsTableSettingsForm(): void {
  if (window.VarnoSalesDetailCards) {
    window.VarnoSalesDetailCards.settings();
    return;
  }
  const { headerFontSize, bodyFontSize, columns } = salesDetailsTablePreferences();
  const [header, body] = [field('header_font_size'), field('body_font_size')];
  if (header) header.value = String(headerFontSize);
  if (body) body.value = String(bodyFontSize);
  setHtml(rows(), html`${columns.map(settingRow)}`);
}

/** Throws with a message for the user when it can't be kept. */
export function saveSalesDetailsTablePreferencesFromForm(): void {
  if (window.VarnoSalesDetailCards) {
    window.VarnoSalesDetailCards.save();
    return;
  }
  const known = salesDetailsTablePreferences().columns;
  // Read from the rows as they stand now, after any moves. A row without a key gives a value that
  // matches no known column and so drops out below.
  const order = [...(rows()?.children ?? [])].map((row) => row instanceof HTMLElement && row.dataset.columnKey);
  const columns = order.flatMap((key) =>
    known
      .filter((column) => column.key === key)
      .map((column) =>
        changedColumn(column, {
          label: field(`column_label_${key}`)?.value,
          width: field(`column_width_${key}`)?.value,
          visible: field(`column_visible_${key}`)?.checked === true,
        }),
      ),
  );
  // Checked before state and storage are touched, so a refused form leaves the earlier arrangement
  // in force.
  if (!columns.some(({ visible }) => visible)) throw new Error('请至少勾选一个字段');
  const preferences = {
    ...defaultSalesDetailsTablePreferences(),
    headerFontSize: limitedHeaderSize(field('header_font_size')?.value),
    bodyFontSize: limitedBodySize(field('body_font_size')?.value),
    columns,
  };
  state.salesDetailsTablePreferences = preferences;
  keepSalesDetailsTablePreferences(preferences);
  renderSalesDetailsTable();
}

/**
 * Both copies have to go: the one in state serves the page now, and the stored one would bring the
 * old arrangement back at the next read. The form and the table are then drawn from the defaults.
 */
function resetTable(): void {
  state.salesDetailsTablePreferences = defaultSalesDetailsTablePreferences();
  removeStored(salesDetailsTablePreferenceKey());
  renderSalesDetailsTableSettingsForm();
  renderSalesDetailsTable();
  services.notice('已恢复默认显示');
}

export function startTableSettings(): void {
  // Bound to the container, so it keeps working for rows that setHtml puts in later.
  rows()?.addEventListener('click', moveColumnRow);
  $('#resetSalesDetailsTableSettings')?.addEventListener('click', resetTable);
}
