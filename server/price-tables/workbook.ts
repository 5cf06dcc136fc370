import { type CellObject, type Range, read, SSF, set_cptable, type WorkBook } from '@e965/xlsx';
import * as codePages from '@e965/xlsx/dist/cpexcel';
import { exactly, rounded } from '../../client/core/prices/decimals';
import { invalidInput } from '../requests/errors';
import { unpacksWithin } from './unpacked-size';

/** Pictures included. */
const mostUnpacked = 150 * 1024 * 1024;

// Files of the nineties don't say in Unicode what they say.
set_cptable(codePages);

export interface Cell {
  text: string;
  isNumber?: boolean;
}

interface TableSize {
  rows: number;
  columns: number;
}

export interface Sheet {
  sheets: string[];
  rows: Cell[][];
  /** Formulas whose results the file doesn't have. */
  unreckoned: number;
}

/** Nothing is reckoned here: formulas have the results that the file has. */
export function readWorkbook(file: Buffer | string, sheet: number, { rows, columns }: TableSize): Sheet {
  if (isZip(file) && !unpacksWithin(file, mostUnpacked))
    throw invalidInput('文件里的内容太多，请只留下价格表，把图片和其他工作表删掉。', 'file');
  const book = openWorkbook(file, sheet, rows);
  const name = book.SheetNames[sheet];
  if (name === undefined) throw invalidInput('文件里没有这张工作表，请重新选择。', 'sheet');
  const content = book.Sheets[name];
  const data: (CellObject | undefined)[][] = content?.['!data'] ?? [];
  // One more than allowed, so that it is seen. A cell at the far right brings thousands of empty ones with it.
  const cells = Array.from(data, (row) => row?.slice(0, columns + 1) ?? []);
  const table = cells.map((row) => Array.from(row, cellOf));
  fillMergedRows(table, content?.['!merges'] ?? []);
  const isUnreckoned = (cell?: CellObject): boolean => cell?.f !== undefined && cell.v === undefined;
  return { sheets: book.SheetNames, rows: table, unreckoned: cells.flat().filter(isUnreckoned).length };
}

const isZip = (file: Buffer | string): file is Buffer => typeof file !== 'string' && file.readUInt16BE(0) === 0x504b;

function openWorkbook(file: Buffer | string, sheets: number, mostRows: number): WorkBook {
  const type = typeof file === 'string' ? 'string' : 'buffer';
  try {
    return read(file, { type, dense: true, raw: true, cellNF: true, sheets, sheetRows: mostRows + 1 });
  } catch (error) {
    if (String(error).includes('password')) throw invalidInput('文件设有密码，请去掉密码后再上传。', 'file');
    throw error;
  }
}

/** One for all: a wide table has millions. */
const empty: Cell = { text: '' };

function cellOf(cell?: CellObject): Cell {
  if (cell?.v === undefined) return empty;
  if (typeof cell.v === 'number' && cell.t === 'n') return numberCell(cell.v, String(cell.z ?? ''));
  return { text: cell.t === 's' ? String(cell.v) : (cell.w ?? String(cell.v)) };
}

/** With all digits, whatever the sheet shows of them; an import takes four decimals. */
function numberCell(value: number, format: string): Cell {
  if (SSF.is_date(format)) return { text: SSF.format('dd/mm/yyyy', value) };
  const text = String(rounded(exactly(value), 4));
  // Codes that begin with zeros are numbers that are shown with so many digits.
  return { text: /^0{2,}$/.test(format) ? text.padStart(format.length, '0') : text, isNumber: true };
}

/** What stands beside several rows belongs to each of them. */
function fillMergedRows(rows: Cell[][], merges: readonly Range[]): void {
  for (const { s: first, e: last } of merges) {
    const cell = rows[first.r]?.[first.c];
    if (!cell?.text) continue;
    for (const row of rows.slice(first.r + 1, last.r + 1)) {
      while (row.length <= first.c) row.push(empty);
      row[first.c] = cell;
    }
  }
}
