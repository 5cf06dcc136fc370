/*
 * Takes a price file from the user to a table on the page. `takeFile` remembers the file and
 * clears what belonged to the last one; `readSheet` uploads it with a sheet number, loads the
 * shop's metadata and shows both. The scope is noted once the connection stands and before
 * `holdAnswer`, so a table that arrives for another state is dropped. A failed reading leaves no
 * table, but the file stays in `work` for another try.
 */
import { catalogPaths, largestPriceTable, type PriceTable } from '../../../contract/catalog';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { connectionErrorText } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { untilConnected } from '../../core/sessions/finding-shop';
import { count } from '../../ui/numbers/amounts';
import { cellKey, forgetTable, isLocked, work } from '../price-table-list/work';
import { dropPreview, holdAnswer, tell, whileBusy } from './controls';
import { showProblems } from './problems';
import { chooseFormat, drawTable } from './table';

const noFile = '选择供应商的价格表（Excel 或 CSV）。保存之前，每件商品的改动都可以先核对。';

function showTable(isShown: boolean): void {
  for (const id of ['#ptiTable', '#ptiPreview']) $(id)?.toggleAttribute('hidden', !isShown);
}

/** Takes the chosen file, or none; nothing of the last one is left. */
export function takeFile(file: File | null): void {
  if (isLocked()) return;
  work.file = file;
  work.isFormatChosen = false;
  work.generation += 1;
  forgetTable();
  dropPreview();
  showProblems([]);
  showTable(false);
  const name = $('#ptiFileName');
  if (name) name.textContent = file?.name ?? noFile;
}

/** The browser gives away a file only as it was when it was chosen. */
async function contentOf(file: File): Promise<File> {
  // Checked before the content is loaded into memory or sent.
  if (file.size > largestPriceTable) throw new Error('文件太大，请只留下价格表，把图片和其他工作表删掉');
  try {
    // A copy in memory: from here on the upload no longer depends on the file on disk. If it was
    // changed or moved, `arrayBuffer` rejects and the user is asked to choose again.
    return new File([await file.arrayBuffer()], file.name);
  } catch (cause) {
    throw new Error('这个文件刚刚改过或移走了，请重新选择一次', { cause });
  }
}

/** The server works on one file for twenty seconds at most, and others may be before it. */
const readingLimitMs = 60_000;

async function upload(file: File, sheet: number): Promise<PriceTable> {
  const body = new FormData();
  body.append('sheet', String(sheet));
  body.append('file', await contentOf(file));
  return services.api<PriceTable>(catalogPaths.readPriceTable, {
    method: 'POST',
    body,
    preserveDatabaseSessionOnForbidden: true,
    changesNothing: true,
    answerLimitMs: readingLimitMs,
  });
}

function takeTable(table: PriceTable): void {
  // Forget first, then fill: the other way round, the new table would be cleared with the old.
  forgetTable();
  work.numericCells = new Set(table.numeric_cells.map(([row, column]) => cellKey(row, column)));
  work.table = table;
}

function showSheets({ sheets, sheet }: PriceTable): void {
  // With a single sheet there is nothing to choose.
  $('#ptiSheetRow')?.toggleAttribute('hidden', sheets.length < 2);
  const choice = $<HTMLSelectElement>('#ptiSheet');
  setHtml(choice, html`${sheets.map((name, index) => html`<option value="${index}">${name}</option>`)}`);
  // Must follow the options: a select can't take a value that it has no option for.
  if (choice) choice.value = String(sheet);
}

function show(table: PriceTable): void {
  takeTable(table);
  // A new table starts with titles in row 1 and products from row 2, whatever was set for the last
  // one. `chooseFormat` and `drawTable` come after this.
  for (const [id, value] of [
    ['#ptiHeader', '1'],
    ['#ptiStart', '2'],
  ] as const) {
    const field = $<HTMLInputElement>(id);
    if (field) field.value = value;
  }
  chooseFormat();
  showSheets(table);
  showTable(true);
  drawTable();
  const read = `已读取 ${table.file_name}，共 ${count(table.row_count)} 行。请在每一列上方选出它是什么。`;
  // Warnings of the server take the place of the usual message.
  tell(table.warnings.join(' ') || read);
}

async function readSheet(sheet: number): Promise<void> {
  if (isLocked()) return;
  const { file } = work;
  if (!file) return tell('请先选择价格表文件', 'error');
  // Unlike `takeFile`, this keeps the file and the user's choice of format, so another sheet of
  // the same file is read as the user said.
  dropPreview();
  showProblems([]);
  work.generation += 1;
  tell('正在读取文件…');
  await whileBusy('#ptiRead', async () => {
    // Whose products these are is known only then.
    await untilConnected();
    work.previewScope = inquiry.contextKey();
    // After the wait and after the scope is set; taken earlier, a shop found while connecting
    // would make the answer look outdated.
    const isCurrent = holdAnswer();
    try {
      const table = await upload(file, sheet);
      // Without metadata the table is still shown. A category snapshot that turns out to be needed
      // is then missed by the preview.
      const metadata = await inquiry.loadMetadata().catch(() => null);
      if (!isCurrent()) return;
      // A copy of its own, so that later changes to the loaded object don't reach this list.
      work.metadata = structuredClone(metadata);
      show(table);
    } catch (error) {
      if (!isCurrent()) return;
      forgetTable();
      showTable(false);
      tell(connectionErrorText(error) || '文件没有读取成功，请重试', 'error');
    }
  });
}

export const readFile = (): Promise<void> => readSheet(0);

export function readChosenSheet(): Promise<void> {
  return readSheet(Number($<HTMLSelectElement>('#ptiSheet')?.value ?? 0));
}

export function clearFile(): void {
  const input = $<HTMLInputElement>('#ptiFile');
  if (isLocked()) return;
  // With the input emptied, choosing the same file again fires `change`.
  if (input) input.value = '';
  takeFile(null);
}
