/*
 * Connects the settings dialog with the table preferences. Opening reads the stored preferences
 * into state and draws the form from there. Saving turns the form's inputs into new preferences,
 * puts them in state, stores them and brings the table up to date; a failure on the way shows a
 * message and leaves the dialog open. The reset replaces the preferences in state with the usual
 * ones and removes the stored record.
 */
import { $, html, setHtml } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { removeStored } from '../../core/storage';
import { type ColumnSetting, columnSettingRow, moveColumnRow, readColumnSettings } from '../../ui/columns/setting-rows';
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
import { effectiveInquiryColumnFontSize, preferencesFromInputs } from './values';

/** The dialog in which an account arranges its product table. The rows' order in it is the columns' new order. */

const isNarrow = (): boolean => matchMedia('(max-width: 760px)').matches;
const dialog = (): HTMLDialogElement | null => $('#inquiryTableSettingsDialog');
const form = (): HTMLFormElement | null => $('#inquiryTableSettingsForm');

/**
 * namedItem may also give a list of controls or another kind of element; those count as missing,
 * like a field that isn't there.
 */
function field(name: string): HTMLInputElement | null {
  const control = form()?.elements.namedItem(name);
  return control instanceof HTMLInputElement ? control : null;
}

const limits = { longestLabel: 20, fontSize: [9, 28] } as const;

/**
 * A column with its usual size stores null, so the form gets the size that is in effect: 18 for an
 * unchanged name column on a wide screen, 14 on a narrow one.
 */
const settingOf = (column: InquiryColumn): ColumnSetting => ({
  ...column,
  fontSize: effectiveInquiryColumnFontSize(column, isNarrow()),
  color: validInquiryColumnColor(column.color) ?? defaultColumnColor,
});

function renderInquiryTableSettingsForm(): void {
  const { headerFontSize, showPreviewDecimals, columns } = currentTablePreferences();
  dialog()?.classList.toggle('is-phone', isAndroidInquiryClient());
  const headerSize = field('header_font_size');
  if (headerSize) headerSize.value = String(headerFontSize);
  const showsCents = field('show_preview_decimals');
  // Only an explicit false switches this off; preferences without the value show the decimals.
  if (showsCents) showsCents.checked = showPreviewDecimals !== false;
  setHtml(
    $('#inquiryColumnSettingsRows'),
    html`${columns.map((column) => columnSettingRow(settingOf(column), limits))}`,
  );
}

/** Fails with a message for the user when no column is left, or when the device can't keep the settings. */
function saveInquiryTablePreferencesFromForm(): void {
  const isPhone = isAndroidInquiryClient();
  // Missing controls don't stop a save: an empty header size falls back to 16, and null for the
  // decimals to the usual choice of the host.
  const preferences = preferencesFromInputs(
    state.inquiryTablePreferences ?? defaultInquiryTablePreferences(),
    {
      headerFontSize: field('header_font_size')?.value ?? '',
      showPreviewDecimals: field('show_preview_decimals')?.checked ?? null,
      columns: readColumnSettings($('#inquiryColumnSettingsRows')),
    },
    { isPhone, isNarrow: isNarrow() },
  );
  state.inquiryTablePreferences = preferences;
  // The answer is kept for the end, so the table shows the new settings even when the device
  // couldn't store them.
  const isKept = storeTablePreferences(preferences);
  // A message in place of products stays.
  if (state.marketDisplayRows.length > 0) services.renderMarketSearchRows();
  else applyInquiryTablePreferences();
  if (!isKept) throw new Error('设置只在这次打开期间有效：这台设备的存储空间已满，没有保存下来。');
}

function openSettings(): void {
  services.restoreInquirySearchMode();
  // Has to come before the form is drawn, because currentTablePreferences prefers what is in
  // state.
  state.inquiryTablePreferences = readInquiryTablePreferences();
  renderInquiryTableSettingsForm();
  dialog()?.showModal();
}

function save(event: SubmitEvent): void {
  // Without this the browser would submit the form itself and leave the page.
  event.preventDefault();
  try {
    saveInquiryTablePreferencesFromForm();
  } catch (error) {
    showFailure(error);
    return;
  }
  dialog()?.close();
  services.notice('界面设置已保存');
}

function resetSettings(): void {
  state.inquiryTablePreferences = defaultInquiryTablePreferences();
  // The usual preferences are not stored: with no record, the next read arrives at them by itself.
  removeStored(inquiryTablePreferenceKey());
  renderInquiryTableSettingsForm();
  services.renderMarketSearchRows();
  services.notice('已恢复默认的界面设置');
}

/**
 * To be called once, when the dialog's markup is in the document; elements that are missing then
 * get no listener.
 */
export function startTableSettings(): void {
  $('#openInquiryTableSettings')?.addEventListener('click', openSettings);
  $('#closeInquiryTableSettings')?.addEventListener('click', () => dialog()?.close());
  // Outside its content a dialog is its own backdrop.
  dialog()?.addEventListener('click', ({ target }) => {
    if (target === dialog()) dialog()?.close();
  });
  // Listens on the container, since the rows inside are replaced each time the form is drawn.
  $('#inquiryColumnSettingsRows')?.addEventListener('click', moveColumnRow);
  form()?.addEventListener('submit', save);
  $('#resetInquiryTableSettings')?.addEventListener('click', resetSettings);
}
