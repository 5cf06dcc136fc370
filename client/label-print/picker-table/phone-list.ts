/*
 * Draws the products as cards for the phone, with a row of sort keys above them. The user's table
 * settings decide which fields are seen, what their heads say and how they look. A few main fields
 * have fixed places on the card, and what else is visible and not empty follows in a line of its
 * own. The ticks come from the shared selection and the arrow from the shared order.
 */
import type { LabelProductRow } from '../../../contract/label-print';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { isSelected } from '../workbench-state/selection';
import { formatLabelCell } from './cells';
import { type LabelColumn, type LabelColumnKey, labelPrintColumns, usualColor } from './columns';
import { labelSort } from './order';
import { type LabelTableSettings, readLabelTableSettings } from './settings';

/** The products as shelf labels, and above them the orders that they can have. */

const mainColumns = ['name', 'specification', 'retail_price', 'barcode', 'source_updated_at'] as const;
/**
 * The unit counts as placed because it is written after the specification.
 */
const placed = new Set<LabelColumnKey>([...mainColumns, 'unit']);
/** Where the full heads are too long. */
const shortHeads: Partial<Record<LabelColumnKey, string>> = { name: '品名', source_updated_at: '更新' };

/**
 * The columns before any change, to tell what the user has altered.
 */
const usual = new Map(labelPrintColumns.map((column) => [column.key, column]));
const check = rawHtml(icon('check'));

function sortKey({ key, label }: LabelColumn): Markup {
  const { key: sorted, direction } = labelSort();
  const isSorted = key === sorted;
  const arrow = isSorted && html` <span aria-hidden="true">${direction === 'asc' ? '▲' : '▼'}</span>`;
  // The short head replaces only the usual wording; a head that the user has reworded is shown in
  // full.
  const head = label === usual.get(key)?.label ? (shortHeads[key] ?? label) : label;
  return html`<button type="button" data-label-sort="${key}" aria-pressed="${String(isSorted)}">${head}${arrow}</button>`;
}

/** What the user has changed about a column; all else is left to the style sheet. */
function styleOf({ key, size, bold, color }: LabelColumn): Markup | false {
  // A name set at 20 pixels instead of 18 gives font-size:20px. Bold taken away is written as 400,
  // since leaving it out would let the style sheet decide.
  const before = usual.get(key);
  const styles = [
    size !== before?.size && `font-size:${size}px`,
    bold !== before?.bold && `font-weight:${bold ? 700 : 400}`,
    color !== usualColor && `color:${color}`,
  ].filter(Boolean);
  return styles.length > 0 && html` style="${styles.join(';')}"`;
}

function cellMaker(row: LabelProductRow, settings: LabelTableSettings) {
  // Filtered once for each card, in the order of the user's columns.
  const shown = settings.columns.filter(({ visible }) => visible);
  return {
    /** Empty when the user doesn't want to see it. */
    cell(key: LabelColumnKey, after = ''): Markup | undefined {
      const column = shown.find((each) => each.key === key);
      return (
        column &&
        html`<span class="lp-card-${key}"${styleOf(column)}>${formatLabelCell(row, key, settings)}${after}</span>`
      );
    },
    /** What has no place of its own, with its head before it. */
    others(): Markup[] {
      return shown.flatMap(({ key, label }) => {
        // The dash serves as the sign for nothing to show, both for placed columns and for empty
        // values, so it must stay the same as the one that the cells use.
        const text = placed.has(key) ? '—' : formatLabelCell(row, key, settings);
        // The status says what it means without a head.
        return text === '—' ? [] : html`<span><small>${key !== 'label_pending' && label}</small> ${text}</span>`;
      });
    },
  };
}

function card(row: LabelProductRow, settings: LabelTableSettings): Markup {
  const { barcode, name, unit } = row;
  const { cell, others } = cellMaker(row, settings);
  const isChosen = isSelected(barcode);
  // The label encloses the whole card, so a press anywhere on it changes the tick.
  return html`<li${isChosen && html` class="chosen"`}><label class="tick lp-card">
    <input type="checkbox" data-label-code="${barcode}" aria-label="选择 ${name || barcode}"${isChosen && html` checked`}><i>${check}</i>
    <span class="lp-card-text">${cell('name')}
      <span class="lp-card-line">${cell('specification', unit ? ` ${unit}` : '')}${cell('barcode')}</span>
      <span class="lp-card-others">${others()}</span></span>
    <span class="lp-card-price">${cell('retail_price')}${cell('source_updated_at')}</span>
  </label></li>`;
}

export function phoneList(rows: readonly LabelProductRow[]): Markup {
  const settings = readLabelTableSettings();
  // In the order of the main columns, not in the user's. A hidden column gives an empty array,
  // which flatMap drops, and so has no sort key.
  const sorts = mainColumns.flatMap(
    (key) => settings.columns.find((column) => column.key === key && column.visible) ?? [],
  );
  return html`<nav class="label-mobile-sorts" aria-label="商品排序">${sorts.map(sortKey)}</nav>
    <ul class="lp-cards">${rows.map((row) => card(row, settings))}</ul>`;
}
