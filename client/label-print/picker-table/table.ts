/*
 * Builds the markup of the product table in two parts. `labelTable` makes the frame with widths,
 * heads and either an empty body or a message, and `labelRowMaker` returns a function that makes
 * one row at a time for whoever fills that body. Both take their columns from `shownColumns`, so
 * heads and cells stand in the same order, after a first column for the ticks.
 */
import type { LabelProductRow } from '../../../contract/label-print';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { formatLabelCell } from './cells';
import { type LabelColumn, labelPrintColumns, usualColor } from './columns';
import { labelSort } from './order';
import type { LabelTableSettings } from './settings';

/** The table of products. What the user hasn't changed about a column is left to the style sheet. */

const tickWidth = 48;
/** In a small window the names give way to this, until somebody gives them a width. */
const shortestNames = 270;

const check = rawHtml(`<i>${icon('check')}</i>`);

/**
 * The barcode in `data-label-code` is how a change of the tick finds its product again. A product
 * without a name is announced by its barcode.
 */
export const labelTick = ({ barcode, name }: LabelProductRow, isChosen: boolean): Markup =>
  html`<label class="tick"><input type="checkbox" data-label-code="${barcode}" aria-label="${name || barcode}"${isChosen && rawHtml(' checked')}>${check}</label>`;

const classOf = ({ key, type }: LabelColumn): string =>
  type === 'number' || type === 'spec' ? `lp-${key} number` : `lp-${key}`;

const usual = new Map(labelPrintColumns.map((column) => [column.key, column]));

/**
 * Gives an empty string when nothing differs, and the cell then gets no style attribute. A size
 * changed to 20 alone gives `font-size:20px`. Colour is compared with the one shared by all
 * columns, not with the column's own.
 */
function styleOf({ key, size, bold, color }: LabelColumn): string {
  const before = usual.get(key);
  return [
    size !== before?.size && `font-size:${size}px`,
    bold !== before?.bold && `font-weight:${bold ? 700 : 400}`,
    color !== usualColor && `color:${color}`,
  ]
    .filter(Boolean)
    .join(';');
}

/**
 * A width equal to the usual one counts as none given.
 */
const isNameFlexible = ({ key, width }: LabelColumn): boolean => key === 'name' && width === usual.get(key)?.width;

function head(column: LabelColumn): Markup {
  const { key, label } = column;
  // The order is read at each drawing, so the arrows change only when the heads are drawn again.
  const { key: sorted, direction } = labelSort();
  const isSorted = key === sorted;
  const arrow = isSorted ? (direction === 'asc' ? '▲' : '▼') : '↕';
  const order = isSorted && html` aria-sort="${direction === 'asc' ? 'ascending' : 'descending'}"`;
  return html`<th class="${classOf(column)}${isSorted && ' sorted'}"${order}><button type="button" data-label-sort="${key}" title="${label}">${label} <span aria-hidden="true">${arrow}</span></button></th>`;
}

export type RowMaker = (row: LabelProductRow) => Markup;

/** Makes the rows of one drawing. */
export function labelRowMaker(settings: LabelTableSettings, isChosen: (barcode: string) => boolean): RowMaker {
  // These opening tags are the same for every row, so they are made once per drawing. They stay
  // without their closing `>`, because the name's cell still adds its title.
  const cells = shownColumns(settings).map((column) => {
    const style = styleOf(column);
    return { key: column.key, start: html`<td class="${classOf(column)}"${style && html` style="${style}"`}` };
  });
  return (row) => {
    // Asked when the row is made, so a row drawn later shows the choice of that moment.
    const isTicked = isChosen(row.barcode);
    return html`<tr${isTicked && html` class="chosen"`}><td>${labelTick(row, isTicked)}</td>${cells.map(
      ({ key, start }) =>
        html`${start}${key === 'name' && html` title="${row.name}"`}>${formatLabelCell(row, key, settings)}</td>`,
    )}</tr>`;
  };
}

const shownColumns = ({ columns }: LabelTableSettings): LabelColumn[] => columns.filter(({ visible }) => visible);

/** Without rows there is a message in their place. */
export function labelTable(settings: LabelTableSettings, message: Markup | false): Markup {
  const columns = shownColumns(settings);
  const isFlexible = columns.some(isNameFlexible);
  // With an untouched name column and two others of 100 pixels this is 48 + 270 + 200 = 518.
  const width = columns.reduce(
    (sum, column) => sum + (isNameFlexible(column) ? shortestNames : column.width),
    tickWidth,
  );
  return html`<table class="lp-table${isFlexible && ' fills'}" style="--table-width:${width}px;--head-size:${settings.headerFontSize}px">
    <colgroup><col style="width:${tickWidth}px">${columns.map(
      (column) => html`<col${!isNameFlexible(column) && html` style="width:${column.width}px"`}>`,
    )}</colgroup>
    <thead><tr><th></th>${columns.map(head)}</tr></thead>
    <tbody>${message && html`<tr class="lp-no-rows"><td colspan="${columns.length + 1}">${message}</td></tr>`}</tbody>
  </table>`;
}
