import type { CalculatorExportColumn, CalculatorExportRow, CalculatorExportSnapshot } from '../services';

export interface PictureRow {
  /** As the calculator counts, so that numbers may be missing. */
  readonly number: string;
  /** A text for each column. */
  readonly cells: readonly string[];
}

export interface PictureTable {
  readonly columns: readonly CalculatorExportColumn[];
  readonly rows: readonly PictureRow[];
}

export function tableOf({ columns = [], rows }: CalculatorExportSnapshot): PictureTable {
  const shown = columns.length ? columns : writtenOut(rows);
  const textsOf = (row: CalculatorExportRow): readonly unknown[] =>
    columns.length && Array.isArray(row.cells) ? row.cells : shown.map(({ key }) => Reflect.get(row, key));
  return {
    columns: shown,
    rows: rows.map((row, index) => ({
      number: String(row.rowNumber ?? index + 1),
      cells: textsOf(row).map((text) => String(text ?? '')),
    })),
  };
}

/** For a table that names no columns. */
function writtenOut(rows: readonly CalculatorExportRow[]): CalculatorExportColumn[] {
  return [
    ...(rows.some(({ note }) => note) ? [{ key: 'note', label: '备注', numeric: false }] : []),
    { key: 'expression', label: '算式', numeric: false },
    { key: 'subtotal', label: '小计', numeric: true },
  ];
}

const columnsPerGroup = 6;
const isOnEveryPage = ({ key }: CalculatorExportColumn): boolean => ['note', 'base', 'subtotal'].includes(key);

/** Which columns stand side by side: more than a page holds are spread over groups of pages, each with all rows. */
export function columnGroups(columns: readonly CalculatorExportColumn[]): number[][] {
  const all = [...columns.keys()];
  if (all.length <= columnsPerGroup) return [all];
  const kept = all.filter((index) => columns[index] && isOnEveryPage(columns[index]));
  const spread = all.filter((index) => !kept.includes(index));
  if (kept.length >= columnsPerGroup || spread.length === 0) return chunks(all, columnsPerGroup);
  return chunks(spread, columnsPerGroup - kept.length).map((chunk) => [...kept, ...chunk].sort((a, b) => a - b));
}

const chunks = (indexes: readonly number[], size: number): number[][] =>
  Array.from({ length: Math.ceil(indexes.length / size) }, (_, chunk) =>
    indexes.slice(chunk * size, (chunk + 1) * size),
  );
