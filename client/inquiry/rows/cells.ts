import type { InquiryRow } from '../../../contract/inquiry';
import { html, type Markup, rawHtml } from '../../core/dom';
import { isWindowsProductClient } from '../../core/host/mode';
import { cardPositions, customMarks, inquiryCellStyle, styleText } from '../columns/style';
import { columnLabelOf } from '../columns/table';
import type { InquiryColumn, InquiryColumnKey, InquiryTablePreferences } from '../services';
import { cellContent, none, type RowSettings } from './contents';

/** The markup of a product's cells, the same for the table and for the phone's cards. */

const longName = 38;

const classes: Partial<Record<InquiryColumnKey, string>> = {
  name: 'market-name-column',
  specification: 'market-spec-column',
  unit: 'market-unit-column',
  retail_price: 'market-user-price-column market-number-column',
  barcode: 'market-barcode-column',
  source_updated_at: 'market-updated-column',
};

const columnClass = ({ key, type }: InquiryColumn): string =>
  classes[key] ?? (type === 'number' ? 'market-number-column' : '');

function cellClass(column: InquiryColumn, { canOpen, isBatch }: RowSettings): string {
  const { key, visible } = column;
  return [
    columnClass(column),
    key === 'name' && isBatch && 'batch-retail-select-cell',
    key === 'name' && !isBatch && canOpen && 'editable-product-cell',
    !visible && 'inquiry-column-hidden',
  ]
    .filter(Boolean)
    .join(' ');
}

/** The start of a cell, up to the attributes that depend on the product. A hidden one gets its looks when it is shown. */
function cellStart(column: InquiryColumn, settings: RowSettings, cardPosition: string): Markup {
  const start = html`<td class="${cellClass(column, settings)}" data-column-key="${column.key}" data-label="${columnLabelOf(column)}"`;
  if (!column.visible) return start;
  const style = inquiryCellStyle(column, settings.isPhone);
  const marks = Object.entries(customMarks(style)).map(([mark, isSet]) => isSet && rawHtml(` ${mark}`));
  return html`${start}${marks} data-inquiry-card-field style="${styleText(style)};--inquiry-card-position:${cardPosition}"`;
}

/** What a press on the product's name is for. */
function nameTarget({ barcode }: InquiryRow, { canOpen, isBatch }: RowSettings, isChosen: boolean): Markup | false {
  if (isBatch) return html` data-batch-product="${barcode}" title="${isChosen ? '点击取消选择' : '点击选择'}"`;
  return canOpen && html` data-edit-product="${barcode}" tabindex="-1"`;
}

function nameContent(name: string, style: string, { canOpen, isBatch }: RowSettings, isChosen: boolean): Markup {
  const isLong = [...name].length > longName;
  const text = html`<span class="market-product-name${isLong && ' is-long'}" title="${name}" dir="auto" style="${style}">${name}</span>`;
  if (isBatch) {
    return html`<button class="batch-retail-check" type="button" tabindex="-1" aria-pressed="${String(isChosen)}"
      ><span aria-hidden="true">${isChosen && '✓'}</span
      ><span class="visually-hidden">${isChosen ? '已选择' : '未选择'} ${name}</span></button>${text}`;
  }
  const needsHint = canOpen && !isWindowsProductClient();
  return html`${text}${needsHint && html`<span class="edit-product-hint visually-hidden">打开商品</span>`}`;
}

/** The cells of a product that is still being read. */
export const boneCells = ({ columns }: InquiryTablePreferences): Markup[] =>
  columns
    .filter(({ visible }) => visible)
    .map((column) => html`<td class="${columnClass(column)}"><span class="bone"></span></td>`);

type CellsOf = (row: InquiryRow, isChosen: boolean, isWaiting: boolean) => Markup[];

/** The price isn't in the database yet: others still sell at the old one. */
const waitingMark = html`<span class="market-waiting">待同步</span>`;

/** Makes the cells of one redraw: what those of a column have in common is put together once. */
export function inquiryMarketCells(settings: RowSettings): CellsOf {
  const { columns } = settings.preferences;
  const positions = cardPositions(columns);
  const prepared = columns.flatMap((column, index) => {
    if (!column.visible && !settings.isComplete) return [];
    const start = cellStart(column, settings, positions[index] ?? '');
    return { key: column.key, start, style: styleText(inquiryCellStyle(column, settings.isPhone)) };
  });
  return (row, isChosen, isWaiting) =>
    prepared.map(({ key, start, style }) => {
      if (key === 'name') {
        const content = nameContent(row.name || none, style, settings, isChosen);
        return html`${start}${nameTarget(row, settings, isChosen)}>${content}</td>`;
      }
      const unit = key === 'specification' && html` data-unit="${row.unit || none}"`;
      const mark = isWaiting && key === 'retail_price' && waitingMark;
      return html`${start}${unit}>${mark}${cellContent(row, key, settings)}</td>`;
    });
}
