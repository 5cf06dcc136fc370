/*
 * Fills the settings dialog of the product table, reads it back and stores the result. Opening
 * fills the form from the stored settings, and both restore keys change only the form, so nothing
 * is kept until it is submitted. A submission needs at least one visible column and room in the
 * storage. When it succeeds, the dialog closes and the products are drawn with the new settings.
 */
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { columnSettingRow, moveColumnRow, readColumnSettings } from '../../ui/columns/setting-rows';
import { labelPrintColumns } from './columns';
import {
  type LabelTableSettings,
  limits,
  readLabelTableSettings,
  type StoredColumn,
  storeLabelTableSettings,
  usualHeaderSize,
} from './settings';

/** The dialog in which the user arranges the table of products. */

const dialog = (): HTMLDialogElement | null => $('#lpTableSettingsDialog');
const form = (): HTMLFormElement | null => $('#lpTableSettingsForm');
const rows = (): HTMLElement | null => $('#lpColumnSettingsRows');
const field = (name: string): HTMLInputElement | null =>
  form()?.querySelector<HTMLInputElement>(`[name="${name}"]`) ?? null;
/**
 * An empty text takes the problem away.
 */
const say = (problem: string): void => setOptionalTextContent('lpTableSettingsError', problem);

/**
 * Called without settings it shows the stored ones.
 */
function renderLabelTableSettingsForm(
  { headerFontSize, showPreviewDecimals, columns }: LabelTableSettings = readLabelTableSettings(),
): void {
  const headerSize = field('header_font_size');
  if (headerSize) headerSize.value = String(headerFontSize);
  const showsCents = field('show_preview_decimals');
  if (showsCents) showsCents.checked = showPreviewDecimals;
  // The rows shared with other tables call the text size fontSize, here it is size.
  setHtml(rows(), html`${columns.map((column) => columnSettingRow({ ...column, fontSize: column.size }, limits))}`);
  say('');
}

/** An emptied field stands for what is usual. */
const typedNumber = (text: string | undefined): number | null => (text ? Number(text) : null);

/**
 * Follows the order of the rows on the form, which the user may have moved. An emptied width or
 * size becomes null, but a typed 0 stays 0, as the text "0" isn't empty.
 */
function typedColumns(): StoredColumn[] {
  return readColumnSettings(rows()).flatMap(({ key, label, visible, fontSize, width, bold, color }) => {
    // The form gives the key as plain text; looking it up yields a known column, and a row with an
    // unknown key is left out.
    const column = labelPrintColumns.find((each) => each.key === key);
    if (!column) return [];
    return [{ key: column.key, label, visible, size: typedNumber(fontSize), width: typedNumber(width), bold, color }];
  });
}

function saveLabelTableSettings(): void {
  const columns = typedColumns();
  // Checked before storing, so the former settings stay as they were and the dialog stays open.
  if (!columns.some(({ visible }) => visible)) {
    say('请至少显示一个表头。');
    return;
  }
  const isKept = storeLabelTableSettings({
    headerFontSize: typedNumber(field('header_font_size')?.value) ?? usualHeaderSize,
    showPreviewDecimals: field('show_preview_decimals')?.checked === true,
    columns,
  });
  // What was typed is still on the form, so the user can try again.
  if (!isKept) {
    say('设置没有保存：这台设备的存储空间已满或被禁用。');
    return;
  }
  dialog()?.close();
  services.renderLabelProducts();
}

/**
 * Touches the width fields alone; order, heads and looks stay as typed.
 */
function restoreWidths(): void {
  for (const { key, width } of labelPrintColumns) {
    const typed = field(`column_width_${key}`);
    if (typed) typed.value = String(width);
  }
}

export function startTableSettings(): void {
  $('#lpTableSettings')?.addEventListener('click', () => {
    renderLabelTableSettingsForm();
    dialog()?.showModal();
  });
  $('#lpTableSettingsClose')?.addEventListener('click', () => dialog()?.close());
  $('#lpTableRestoreWidths')?.addEventListener('click', restoreWidths);
  $('#lpTableRestore')?.addEventListener('click', () =>
    renderLabelTableSettingsForm({
      headerFontSize: usualHeaderSize,
      showPreviewDecimals: true,
      columns: labelPrintColumns,
    }),
  );
  // One listener on the container serves the rows however often they are drawn anew.
  rows()?.addEventListener('click', moveColumnRow);
  form()?.addEventListener('submit', (event) => {
    // Otherwise the browser would submit the form itself, before the outcome of storing is known.
    event.preventDefault();
    saveLabelTableSettings();
  });
}
