import type { PriceTable } from '../../contract/catalog';
import { invalidInput } from '../requests/errors';
import { decodeText, readRows } from './plain-text';
import { type Cell, readWorkbook, type Sheet } from './workbook';

const size = { rows: 20_000, columns: 200 };
/** Nothing that long is imported. */
const longestText = 500;
const mostCharacters = 20_000_000;

/** One sheet of a supplier's list, whatever program wrote it. */
export function readPriceTable(file: Buffer, sheet: number): Omit<PriceTable, 'file_name'> {
  const { sheets, rows, unreckoned = 0 } = readSheet(file, sheet);
  const table = withoutEmptyEnds(rows);
  if (table.length > size.rows) throw invalidInput(`表格超过 ${size.rows} 行，请分成几个文件上传。`, 'file');
  if (table.some((row) => row.length > size.columns))
    throw invalidInput(`表格超过 ${size.columns} 列，请删掉用不到的列后再上传。`, 'file');
  const texts = table.map((row) => row.map(({ text }) => text.slice(0, longestText)));
  if (texts.reduce((sum, row) => sum + row.join('').length, 0) > mostCharacters)
    throw invalidInput('表格里的文字太多，请删掉用不到的列后再上传。', 'file');
  return {
    sheets,
    sheet,
    rows: texts,
    row_count: texts.length,
    warnings: warningsFor(table, unreckoned),
    numeric_cells: table.flatMap((row, at) =>
      row.flatMap(({ isNumber }, column): [number, number][] => (isNumber ? [[at, column]] : [])),
    ),
  };
}

type Contents = Omit<Sheet, 'unreckoned'> & { unreckoned?: number };

function readSheet(file: Buffer, sheet: number): Contents {
  // XLSX and its kin are ZIP files; the other is the beginning of XLS.
  if (/^(504b|d0cf11e0)/.test(file.toString('hex', 0, 4))) return readWorkbook(file, sheet, size);
  const text = decodeText(file);
  if (text.includes('\0')) throw new Error('This is no table.');
  // What many programs call an XLS is a web page.
  if (/^\s*</.test(text)) return readWorkbook(text, sheet, size);
  if (sheet !== 0) throw invalidInput('文件里没有这张工作表，请重新选择。', 'sheet');
  return { sheets: ['CSV'], rows: readRows(text).map((row) => row.map((cell) => ({ text: plainCode(cell) }))) };
}

/** ="0779…" is how programs keep a spreadsheet from taking a code for a number. */
const plainCode = (cell: string): string => /^="([^"]*)"$/.exec(cell)?.[1] ?? cell;

function warningsFor(rows: readonly Cell[][], unreckoned: number): string[] {
  if (rows.length === 0) return ['这张工作表是空的。'];
  // Programs that write a text write a long code as its column shows it.
  const shortened = rows.flat().filter(({ text }) => /^\s*\d([.,]\d+)?E\+\d+\s*$/i.test(text)).length;
  return [
    ...(unreckoned > 0 ? [`有 ${unreckoned} 个公式没有结果，请在 Excel 里打开这个文件，保存一次后再上传。`] : []),
    ...(shortened > 0 ? [`有 ${shortened} 个条码丢了后面的数字（如 7,79E+12），请上传原来的 Excel 文件。`] : []),
  ];
}

/** Rows keep their numbers, so that people find them in their own program. */
function withoutEmptyEnds(rows: readonly Cell[][]): Cell[][] {
  const isFilled = ({ text }: Cell): boolean => text.trim() !== '';
  const table = rows.map((row) => row.slice(0, row.findLastIndex(isFilled) + 1));
  return table.slice(0, table.findLastIndex((row) => row.length > 0) + 1);
}
