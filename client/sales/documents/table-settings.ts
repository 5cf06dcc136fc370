import { $, html, rawHtml, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { icon } from '../../ui/look/icons';
import {
  defaultSalesDocumentsTablePreferences,
  fontSizes,
  keepSalesDocumentsTablePreferences,
  limitedFontSize,
  type SalesDocumentsTablePreferences,
  type SalesTableColumn,
  salesDocumentsColumnDefaults,
} from './preferences';
import { renderSalesDocumentsTable, salesDocumentsTablePreferences } from './table';

/** The dialog in which the user arranges the list of receipts. The rows' order in it is the columns' new order. */

const rows = (): HTMLElement | null => $('#salesDocumentsColumnSettingsRows');

function field(name: string): HTMLInputElement | null {
  const control = $<HTMLFormElement>('#salesDocumentsTableSettingsForm')?.elements.namedItem(name);
  return control instanceof HTMLInputElement ? control : null;
}

const tickName = (key: string): string => `column_visible_${key}`;

function settingRow({ key, original, label, visible }: SalesTableColumn) {
  const name = original === label ? label : html`${label}<small>${original}</small>`;
  return html`<div class="inquiry-column-setting-row" data-column-key="${key}">
    <label class="tick"><input type="checkbox" name="${tickName(key)}"${visible && rawHtml(' checked')}><i>${rawHtml(icon('check'))}</i><span>${name}</span></label>
    <span class="inquiry-drag-handle" aria-label="调整“${label}”的顺序">${rawHtml(icon('drag', 'small'))}</span>
  </div>`;
}

/** Without preferences it shows those in use. */
export function renderSalesDocumentsTableSettingsForm(
  preferences: SalesDocumentsTablePreferences = salesDocumentsTablePreferences(),
): void {
  const [header, body, decimals] = [field('header_font_size'), field('body_font_size'), field('show_decimals')];
  if (header) header.value = String(preferences.headerFontSize);
  if (body) body.value = String(preferences.bodyFontSize);
  if (decimals) decimals.checked = preferences.showDecimals;
  setHtml(rows(), html`${preferences.columns.map(settingRow)}`);
}

/** Throws with a message for the user when no column would be left, or when the device can't keep it. */
export function saveSalesDocumentsTablePreferencesFromForm(): void {
  const keys = [...(rows()?.querySelectorAll<HTMLElement>('[data-column-key]') ?? [])].map(
    ({ dataset }) => dataset.columnKey,
  );
  const columns = keys
    .flatMap((key) => salesDocumentsColumnDefaults.filter((column) => column.key === key))
    .map((column) => ({ ...column, visible: field(tickName(column.key))?.checked === true }));
  if (!columns.some(({ visible }) => visible)) throw new Error('请至少勾选一个字段');
  const preferences = {
    ...defaultSalesDocumentsTablePreferences(),
    headerFontSize: limitedFontSize(field('header_font_size')?.value, fontSizes.header),
    bodyFontSize: limitedFontSize(field('body_font_size')?.value, fontSizes.body),
    showDecimals: field('show_decimals')?.checked === true,
    columns,
  };
  keepSalesDocumentsTablePreferences(preferences);
  state.salesDocumentsTablePreferences = preferences;
  renderSalesDocumentsTable();
}

/** Fills the dialog with the first arrangement; nothing is kept before it is saved. */
export function resetSalesDocumentsTableSettingsForm(): void {
  renderSalesDocumentsTableSettingsForm(defaultSalesDocumentsTablePreferences());
}
