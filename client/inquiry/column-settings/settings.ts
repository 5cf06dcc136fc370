import { connectionErrorText } from '../../core/connection-errors';
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { removeStored } from '../../core/storage';
import { icon } from '../../ui/look/icons';
import { defaultColumnColor } from '../columns/columns';
import { validInquiryColumnColor } from '../columns/preferences';
import {
  currentTablePreferences,
  defaultInquiryTablePreferences,
  inquiryTablePreferenceKey,
  readInquiryTablePreferences,
  storeTablePreferences,
} from '../columns/preferences-store';
import { applyInquiryTablePreferences } from '../columns/table';
import type { InquiryColumn } from '../services';
import { type ColumnInputs, effectiveInquiryColumnFontSize, preferencesFromInputs } from './values';

/** The dialog in which an account arranges its product table. The rows' order in it is the columns' new order. */

const isNarrow = (): boolean => matchMedia('(max-width: 760px)').matches;
const dialog = (): HTMLDialogElement | null => $('#inquiryTableSettingsDialog');
const form = (): HTMLFormElement | null => $('#inquiryTableSettingsForm');

function field(name: string): HTMLInputElement | null {
  const control = form()?.elements.namedItem(name);
  return control instanceof HTMLInputElement ? control : null;
}

function columnRow(column: InquiryColumn) {
  const { key, original, label, visible, bold } = column;
  const check = rawHtml(`<i>${icon('check')}</i>`);
  return html`<div class="inquiry-column-setting-row" data-column-key="${key}">
    <span class="inquiry-drag-handle" aria-label="调整“${original}”的顺序">${rawHtml(icon('drag', 'small'))}</span>
    <label class="tick"><input type="checkbox" name="column_visible_${key}"${visible && rawHtml(' checked')}>${check}<span class="one-line">${original}</span></label>
    <input class="box" type="text" name="column_label_${key}" value="${label}" maxlength="20" aria-label="${original}的表头文字">
    <input class="box" type="number" name="column_font_size_${key}" value="${effectiveInquiryColumnFontSize(column, isNarrow())}"
      min="9" max="28" step="1" inputmode="numeric" aria-label="${original}的字号">
    <input type="color" name="column_color_${key}" value="${validInquiryColumnColor(column.color) ?? defaultColumnColor}" aria-label="${original}的颜色">
    <span class="inquiry-move-keys">
      <button class="key bare icon-only" type="button" data-column-move="-1" aria-label="${original}上移">${rawHtml(icon('up', 'small'))}</button>
      <button class="key bare icon-only" type="button" data-column-move="1" aria-label="${original}下移">${rawHtml(icon('down', 'small'))}</button>
    </span>
    <label class="tick" title="加粗"><input type="checkbox" name="column_bold_${key}"${bold && rawHtml(' checked')} aria-label="${original}加粗">${check}<span class="inquiry-bold-word">粗</span></label>
  </div>`;
}

export function renderInquiryTableSettingsForm(): void {
  const { headerFontSize, showPreviewDecimals, columns } = currentTablePreferences();
  dialog()?.classList.toggle('is-phone', isAndroidInquiryClient());
  const headerSize = field('header_font_size');
  if (headerSize) headerSize.value = String(headerFontSize);
  const showsCents = field('show_preview_decimals');
  if (showsCents) showsCents.checked = showPreviewDecimals !== false;
  setHtml($('#inquiryColumnSettingsRows'), html`${columns.map(columnRow)}`);
}

function columnInputs(row: HTMLElement): ColumnInputs {
  const key = row.dataset.columnKey ?? '';
  return {
    key,
    visible: field(`column_visible_${key}`)?.checked === true,
    label: field(`column_label_${key}`)?.value ?? '',
    fontSize: field(`column_font_size_${key}`)?.value ?? '',
    color: field(`column_color_${key}`)?.value ?? '',
    bold: field(`column_bold_${key}`)?.checked === true,
  };
}

/** Fails with a message for the user when no column is left, or when the device can't keep the settings. */
export function saveInquiryTablePreferencesFromForm(): void {
  const rows = document.querySelectorAll<HTMLElement>('#inquiryColumnSettingsRows .inquiry-column-setting-row');
  const isPhone = isAndroidInquiryClient();
  const preferences = preferencesFromInputs(
    state.inquiryTablePreferences ?? defaultInquiryTablePreferences(),
    {
      headerFontSize: field('header_font_size')?.value ?? '',
      showPreviewDecimals: field('show_preview_decimals')?.checked ?? null,
      columns: [...rows].map(columnInputs),
    },
    { isPhone, isNarrow: isNarrow() },
  );
  state.inquiryTablePreferences = preferences;
  const isKept = storeTablePreferences(preferences);
  // A message in place of products stays.
  if (state.marketDisplayRows.length > 0) services.renderMarketSearchRows();
  else applyInquiryTablePreferences();
  if (!isKept) throw new Error('设置只在这次打开期间有效：这台设备的存储空间已满，没有保存下来。');
}

/** The neighbour goes round the row, so that the pressed button keeps the focus. */
function moveRow({ target }: MouseEvent): void {
  const button = target instanceof Element ? target.closest<HTMLElement>('[data-column-move]') : null;
  const row = button?.closest('.inquiry-column-setting-row');
  if (!button || !row) return;
  const { previousElementSibling: above, nextElementSibling: below } = row;
  if (button.dataset.columnMove === '-1') above && row.after(above);
  else below && row.before(below);
}

function openSettings(): void {
  services.restoreInquirySearchMode();
  state.inquiryTablePreferences = readInquiryTablePreferences();
  renderInquiryTableSettingsForm();
  dialog()?.showModal();
}

function save(event: SubmitEvent): void {
  event.preventDefault();
  try {
    saveInquiryTablePreferencesFromForm();
  } catch (error) {
    services.notice(connectionErrorText(error), true);
    return;
  }
  dialog()?.close();
  services.notice('界面设置已保存');
}

function resetSettings(): void {
  state.inquiryTablePreferences = defaultInquiryTablePreferences();
  removeStored(inquiryTablePreferenceKey());
  renderInquiryTableSettingsForm();
  services.renderMarketSearchRows();
  services.notice('已恢复默认的界面设置');
}

export function startTableSettings(): void {
  $('#openInquiryTableSettings')?.addEventListener('click', openSettings);
  $('#closeInquiryTableSettings')?.addEventListener('click', () => dialog()?.close());
  // Outside its content a dialog is its own backdrop.
  dialog()?.addEventListener('click', ({ target }) => {
    if (target === dialog()) dialog()?.close();
  });
  $('#inquiryColumnSettingsRows')?.addEventListener('click', moveRow);
  form()?.addEventListener('submit', save);
  $('#resetInquiryTableSettings')?.addEventListener('click', resetSettings);
}
