/*
 * Lets the user edit the table's settings in a form and takes them over when it is submitted.
 * Opening fills the fields from the current settings, and the buttons change the fields alone.
 * Saving goes in a fixed order: check the labels, read and validate the fields, store them,
 * replace the shared settings, then call the function that was handed over at the start. If the
 * shop's own figures on show have changed, the results are loaded again after the dialog has
 * closed.
 */
import { $, html, setHtml } from '../../core/dom';
import { columnSettingRow, moveColumnRow, readColumnSettings } from '../../ui/columns/setting-rows';
import { leastWidth, PURCHASE_METRIC_FIELDS, PURCHASE_TABLE_COLUMNS } from './columns';
import { current, keepSettings, say, tableHost } from './current';
import {
  defaults,
  fontSizes,
  greatestWidth,
  longestLabel,
  metricFields,
  type PurchaseTableSettings,
  validate,
} from './settings';

/** The dialog in which the user arranges the analysis. Until he saves, what he has chosen stands in its fields alone. */

const dialog = (): HTMLDialogElement | null => $('#purchaseAnalysisSettingsDialog');
const rows = (): HTMLElement | null => $('[data-pa-rows]');
const field = (name: string): HTMLInputElement | null => $(`#purchaseAnalysisSettingsDialog [name="${name}"]`);

function complain(problem: string): void {
  const line = $('.pa-settings-error');
  if (line) line.textContent = problem;
}

/** What the fields of a row are called here, by the beginnings of their names. */
const rowFields: readonly (readonly [name: string, field: string, label: (column: string) => string])[] = [
  ['column_visible_', 'visible', (column) => `显示${column}`],
  ['column_label_', 'label', (column) => `${column}显示名称`],
  ['column_font_size_', 'fontSize', (column) => `${column}字号`],
  ['column_color_', 'color', (column) => `${column}字体颜色`],
  ['column_bold_', 'bold', (column) => `${column}加粗`],
  ['column_width_', 'width', (column) => `${column}列宽`],
];

function nameRow(row: HTMLElement, original: string): void {
  row.dataset.paKey = row.dataset.columnKey;
  for (const button of row.querySelectorAll<HTMLElement>('[data-column-move]')) {
    button.dataset.paMove = button.dataset.columnMove;
  }
  for (const [name, own, label] of rowFields) {
    // The field's name ends in the column's key, as in column_width_ean, so it is found by its
    // beginning.
    const input = row.querySelector<HTMLInputElement>(`[name^="${name}"]`);
    if (!input) continue;
    input.dataset.paField = own;
    input.ariaLabel = label(original);
    // The product name can't be hidden: its box is locked here, and a stored false is turned back
    // to true when settings are read.
    input.disabled = own === 'visible' && row.dataset.columnKey === 'database_name';
  }
}

function fill({ headerFont, showDecimals, columns }: PurchaseTableSettings): void {
  const [size, decimals] = [field('headerFont'), field('showDecimals')];
  if (size) size.value = String(headerFont);
  if (decimals) decimals.checked = showDecimals;
  const originals = new Map<string, string>(PURCHASE_TABLE_COLUMNS.map(({ key, label }) => [key, label]));
  // The name from the column list, not the user's own label, so that a renamed column can still be
  // recognised.
  const originalOf = (key = ''): string => originals.get(key) ?? '';
  const limitsOf = (key: string) => ({
    longestLabel,
    fontSize: fontSizes,
    width: [leastWidth(key, tableHost()), greatestWidth] as const,
  });
  setHtml(
    rows(),
    html`${columns.map((column) => columnSettingRow({ ...column, original: originalOf(column.key) }, limitsOf(column.key)))}`,
  );
  // The rows have just been built anew, so their names and locks have to be set again each time.
  for (const row of rows()?.querySelectorAll<HTMLElement>('[data-column-key]') ?? []) {
    nameRow(row, originalOf(row.dataset.columnKey));
  }
  complain('');
}

export function openSettings(): void {
  fill(current.settings);
  dialog()?.showModal();
}

/**
 * Touches the width fields alone: labels, colours and the order of the rows stay as the user has
 * them in the form.
 */
function restoreWidths(): void {
  for (const { key, width } of defaults(tableHost()).columns) {
    const typed = field(`column_width_${key}`);
    if (typed) typed.value = String(width);
  }
}

const actions: Partial<Record<string, () => void>> = {
  close: () => dialog()?.close(),
  reset: () => fill(defaults(tableHost())),
  'reset-widths': restoreWidths,
};

function act({ target }: Event): void {
  // A click on something inside a button counts for the button. Anywhere else the name is empty
  // and no action is found.
  const button = target instanceof Element ? target.closest<HTMLElement>('[data-pa-action]') : null;
  actions[button?.dataset.paAction ?? '']?.();
}

function unnamedColumn(): HTMLInputElement | undefined {
  const labels = rows()?.querySelectorAll<HTMLInputElement>('[data-pa-field="label"]') ?? [];
  return [...labels].find(({ value }) => !value.trim());
}

/** The shop's own figures come with the rows, and only those of the columns that are shown. */
async function readFigures(settings: PurchaseTableSettings): Promise<void> {
  say('');
  try {
    await window.LumatraAppBridge?.reloadPurchaseResults();
    // The user may have saved again while the rows were loading. The message appears only if the
    // figures asked for then are still the ones wanted.
    if (metricFields(current.settings).join() === metricFields(settings).join()) say('本店数据已更新');
  } catch {
    // The settings hold all the same, and the analysis itself says that it wasn't read.
  }
}

function save(apply: () => void): void {
  const unnamed = unnamedColumn();
  if (unnamed) {
    complain('每一列都要有表头文字。');
    unnamed.focus();
    return;
  }
  // The current settings come first, so what the form has no field for is carried over.
  const chosen = validate(
    {
      ...current.settings,
      headerFont: field('headerFont')?.value,
      showDecimals: field('showDecimals')?.checked,
      columns: readColumnSettings(rows()),
    },
    tableHost(),
  );
  // Nothing shared has changed up to here, so when storing fails the table stays as it was and the
  // dialog stays open with the user's input.
  if (!keepSettings(chosen)) {
    complain('无法保存设置，请检查当前设备的存储空间或浏览器权限。');
    return;
  }
  const figures = metricFields(chosen);
  const { settings: before, sort } = current;
  // The server works these figures out only for shown columns, so a sort by one of them ends when
  // its column is hidden. A sort by another hidden column, such as ean, stays.
  const isOwnFigure = PURCHASE_METRIC_FIELDS.some((key) => key === sort?.key);
  if (sort && isOwnFigure && !figures.includes(sort.key)) current.sort = null;
  // Heads and rows recognise new settings by the object itself. Changing the old one in place
  // would leave them as they are.
  current.settings = chosen;
  apply();
  dialog()?.close();
  // The fields come in one fixed order whatever the order of the columns, so moving a column alone
  // loads nothing.
  if (figures.join() !== metricFields(before).join()) void readFigures(chosen);
}

export function startSettingsDialog(apply: () => void): void {
  const form = dialog()?.querySelector('form');
  // The listener sits on the container, whose contents are replaced at each filling, and so it
  // outlasts the rows.
  rows()?.addEventListener('click', moveColumnRow);
  form?.addEventListener('click', act);
  form?.addEventListener('submit', (event) => {
    // Without this the browser would handle the submit itself, even where save refuses and the
    // dialog has to stay open.
    event.preventDefault();
    save(apply);
  });
}
