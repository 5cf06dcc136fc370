/*
 * Gives the columns of the calculator's table their widths in pixels. measureTable reads what
 * typing doesn't change, such as fonts, paddings and headers, and shareColumnWidths combines that
 * with the present contents and writes the widths to a colgroup and the table. The contents are
 * partly read from custom properties on fields and cells, so those must be up to date before the
 * widths are shared. Measures have to be taken again when the room, the fonts or the columns
 * change.
 */
import { setStyle } from './alignment';
import { shareWidth } from './shares';
import { textMeasure } from './text-width';

const besidesText = 4;
const leastActionWidth = 26;

interface Column {
  name: string;
  headerWidth: number;
  padding: number;
  /** Of a digit, as the column's fields or results show it. */
  digitWidth: number;
  /** Of a result's text; fields are as wide as their longest number. */
  textWidth: ((text: string) => number) | null;
}

export interface TableMeasures {
  room: number;
  actionWidth: number;
  columns: readonly Column[];
}

/**
 * Lengths without a number, such as 'normal' or an empty string, count as 0.
 */
const pixels = (length: string): number => Number.parseFloat(length) || 0;

const paddingOf = ({ paddingLeft, paddingRight }: CSSStyleDeclaration): number =>
  pixels(paddingLeft) + pixels(paddingRight);

function textWidthIn(element: Element): (text: string) => number {
  const style = getComputedStyle(element);
  const measure = textMeasure(style);
  const spacing = pixels(style.letterSpacing);
  // Letter spacing is added for every character, as the measured width doesn't count it here.
  // Without a measure only the spacing is left.
  return (text) => (measure?.(text) ?? 0) + spacing * text.length;
}

function measureColumn(header: HTMLElement, cell: HTMLElement | null): Column {
  const field = cell?.querySelector('input');
  // The font of the field counts before that of its cell; in a table without rows the header has
  // to do.
  const inCell = textWidthIn(field ?? cell ?? header);
  return {
    name: header.dataset.column ?? '',
    headerWidth: textWidthIn(header)(header.textContent ?? '') + paddingOf(getComputedStyle(header)) + besidesText,
    padding: cell ? paddingOf(getComputedStyle(cell)) : 0,
    digitWidth: inCell('0'),
    textWidth: field ? null : inCell,
  };
}

/** What stays as it is while somebody types. Cells of a column are drawn alike: one tells for all. */
export function measureTable(table: HTMLTableElement, scroller: HTMLElement): TableMeasures {
  const headers = [...table.querySelectorAll<HTMLElement>('thead th')].filter(({ hidden }) => !hidden);
  const cellOf = ({ dataset }: HTMLElement): HTMLElement | null =>
    table.querySelector(`tbody [data-column="${dataset.column}"]`);
  const button = table.querySelector<HTMLElement>('tbody [data-column="action"] button');
  return {
    room: scroller.clientWidth,
    actionWidth: Math.max(leastActionWidth, button?.offsetWidth ?? 0),
    columns: headers.map((header) => measureColumn(header, cellOf(header))),
  };
}

/** Equally many digits have room in all fields and results of a column. */
function neededWidth({ headerWidth, padding, digitWidth, textWidth }: Column, cells: readonly HTMLElement[]): number {
  // The first cell speaks for the column, because all its cells carry the same decimal width.
  const [first] = cells;
  const aligned = first?.querySelector('input') ?? first;
  // The property holds a number of digits: '12ch' with digits 8 pixels wide makes 96. When it is
  // not set this is 0, and the header or the texts decide.
  const digits = pixels(aligned?.style.getPropertyValue('--box-decimal-width') ?? '') * digitWidth;
  const texts = textWidth ? cells.map((cell) => textWidth(cell.textContent ?? '') + besidesText) : [];
  return Math.ceil(Math.max(headerWidth, Math.max(digits, ...texts) + padding));
}

/**
 * The widest note decides, read from the property that each note's field carries. Only widths in
 * pixels fit here, since the unit is dropped.
 */
function noteWidth({ headerWidth, padding }: Column, cells: readonly HTMLElement[]): number {
  const widths = cells.map((cell) =>
    pixels(cell.querySelector('input')?.style.getPropertyValue('--box-note-input-width') ?? ''),
  );
  return Math.max(headerWidth, Math.max(0, ...widths) + padding);
}

/**
 * The group is found again by its data attribute, so later calls add or remove only the columns
 * that differ.
 */
function columnGroup(table: HTMLTableElement, columns: number): HTMLElement[] {
  let group = table.querySelector<HTMLElement>('[data-box-equal-columns]');
  if (!group) {
    group = document.createElement('colgroup');
    group.dataset.boxEqualColumns = '';
    table.prepend(group);
  }
  while (group.childElementCount > columns) group.lastElementChild?.remove();
  while (group.childElementCount < columns) group.append(document.createElement('col'));
  return [...group.querySelectorAll('col')];
}

/** On a wide screen the columns of numbers share the room equally. */
export function shareColumnWidths(table: HTMLTableElement, { room, actionWidth, columns }: TableMeasures): void {
  const cellsOf = ({ name }: Column): HTMLElement[] => [
    ...table.querySelectorAll<HTMLElement>(`td[data-column="${name}"]`),
  ];
  const numeric = columns.filter(({ name }) => name !== 'note' && name !== 'action');
  // A table that is not displayed has no room, and its columns keep the widths they have.
  if (!room || !numeric.length) return;
  const note = columns.find(({ name }) => name === 'note');
  const besides = (note ? noteWidth(note, cellsOf(note)) : 0) + actionWidth + 1;
  const needed = numeric.map((column) => neededWidth(column, cellsOf(column)));
  // The table grows past its room when the columns need more: with a room of 390, 27 for the rest
  // and three columns of 150, it becomes 477 wide and has to scroll.
  const width = Math.max(room, besides + needed.reduce((sum, least) => sum + least, 0));
  const shares = shareWidth(width - besides, needed);

  const elements = columnGroup(table, columns.length);
  for (const [index, column] of columns.entries()) {
    // Each column of numbers takes the next share, so shares must keep the order of the columns.
    // Note and action take none; the note gets back its part of besides.
    const own = column === note ? besides - actionWidth - 1 : column.name === 'action' ? actionWidth : shares.shift();
    const element = elements[index];
    if (element) setStyle(element, 'width', `${own}px`);
  }
  setStyle(table, 'width', `${width}px`);
}
