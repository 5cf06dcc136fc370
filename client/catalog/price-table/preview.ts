/*
 * Asks the shop what the list would change, without saving anything. `previewImport` collects the
 * rows, stops at the first problem, and otherwise builds one request and hands it to `ask`, which
 * stores the answer in `work` and has it shown. The scope and generation in `work` are set before
 * `ask` takes its `holdAnswer` check, so an answer that comes too late is dropped.
 * `previewWithoutJumps` goes the same way, with the rows of suspicious prices named as not
 * believed.
 */
import { type BatchPreview, type BatchPriceChange, catalogPaths } from '../../../contract/catalog';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { connectionErrorText } from '../../core/connection-errors';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { count } from '../../ui/numbers/amounts';
import { type CollectedRows, collectRows } from '../price-table-list/import-rows';
import { hasPriceJump } from '../price-table-list/price-jumps';
import { addedFields, type SupplierList } from '../price-table-list/supplier-list';
import { isLocked, work } from '../price-table-list/work';
import { dropPreview, holdAnswer, scopeStands, tell, whileBusy } from './controls';
import { showProblems } from './problems';
import { openReading, showPreview } from './results';
import { presentList } from './table';

/** The codes of categories change with their order: the shop must know which order the list was made for. */
function categorySnapshot({ createsMissing }: SupplierList, { rows }: CollectedRows): string | undefined {
  // A list that adds no products and names no category doesn't depend on the order of categories,
  // so it goes without a snapshot.
  if (!createsMissing && !rows.some(({ category_code }) => category_code)) return undefined;
  const snapshot = work.metadata?.category_snapshot;
  // Just an explicit `false` lifts the demand. Without metadata the comparison holds too, and the
  // error ends in the `catch` of `previewImport`, before anything is sent.
  if (!snapshot && work.metadata?.category_snapshot_required !== false)
    throw new Error('商品分类还没有读到，请重新读取文件');
  return snapshot || undefined;
}

function requestFor(list: SupplierList, collected: CollectedRows): BatchPriceChange {
  const expected_category_snapshot = categorySnapshot(list, collected);
  return {
    barcodes: collected.rows.map(({ barcode }) => barcode),
    import_rows: collected.rows,
    ...(expected_category_snapshot ? { expected_category_snapshot } : {}),
    create_missing: list.createsMissing,
    require_new_product_fields: list.createsMissing,
    new_product_fields: addedFields(list),
    rule: { mode: 'import', basis: null, linked_value: null, retail_value: null, retail_rounding: 'none' },
    validate_below_cost: true,
  };
}

/**
 * The order of the cases matters: a price jump or an undecided reading is told even when
 * `save_available` is true, and unknown products are told before the server's own message.
 */
function outcome(preview: BatchPreview, collected: CollectedRows): string {
  const { items, message, save_available } = preview;
  const jumps = items.filter(hasPriceJump).length;
  if (jumps > 0) return `有 ${count(jumps)} 件商品的价格和现在相差几百倍，请先检查“数字写法”。`;
  if (openReading(preview, collected)) return '这些商品还没有旧价格可以比较，请确认价格没有读错，或改“数字写法”。';
  if (save_available) return message || '核对无误后，勾选确认并保存。';
  const areUnknown = items.every(({ original, is_new }) => !original && !is_new);
  if (areUnknown) return '店里没有这些商品。要新增，请打开“店里没有的商品也新增”。';
  return message || '没有可以保存的改动。';
}

async function ask(request: BatchPriceChange, collected: CollectedRows): Promise<void> {
  // Taken before the request, so that both the answer and a failure can be checked against the
  // state the request was made for.
  const isCurrent = holdAnswer();
  try {
    const preview = await services.api<BatchPreview>(catalogPaths.batchPreview, {
      method: 'POST',
      json: request,
      changesNothing: true,
      // It may have a thousand rows.
      answerLimitMs: 90_000,
      preserveDatabaseSessionOnForbidden: true,
    });
    if (!isCurrent()) return;
    work.preview = preview;
    // Keeps the way from a listed barcode back to its row; `previewWithoutJumps` and the shown
    // entries look rows up here.
    work.previewedRows = collected.places;
    showPreview(preview, collected);
    const { length: leftOut } = collected.leftOut;
    const others = leftOut > 0 ? ` 有 ${count(leftOut)} 行不能导入，原因列在最后。` : '';
    tell(
      `${outcome(preview, collected)}${others}`,
      preview.has_error || preview.items.some(hasPriceJump) ? 'error' : '',
    );
  } catch (error) {
    if (!isCurrent()) return;
    tell(connectionErrorText(error) || '没有核对成功，请重试', 'error');
    // The categories may have been sorted anew: the next reading of the list must not find the old ones.
    if (request.expected_category_snapshot) await services.loadPosProductMetadata({ force: true }).catch(() => {});
  }
}

/** The list without the prices that change as none does; the others needn't wait until somebody has mended it. */
export function previewWithoutJumps(): Promise<void> {
  const jumps = work.preview?.items.filter(hasPriceJump) ?? [];
  // The shop's barcode may differ from the one in the list, and the places go by the listed one. A
  // product without a place gives -1, which is no row index. The rows are worked out before
  // `previewImport` drops the preview they come from.
  const rows = jumps.map(({ barcode, listed_barcode }) => work.previewedRows.get(listed_barcode ?? barcode) ?? -1);
  return previewImport(new Set(rows));
}

/** Shows what the list would change, or what is wrong with it. */
export async function previewImport(unbelievedRows?: ReadonlySet<number>): Promise<void> {
  // Checked before anything is touched: a refused call leaves the preview and the problems as they
  // are.
  if (isLocked() || !work.table || !scopeStands() || !inquiry.canWrite()) return;
  const present = presentList();
  if (!present) return;
  const list = { ...present, ...(unbelievedRows && { unbelievedRows }) };
  showProblems([]);
  let collected: CollectedRows;
  let request: BatchPriceChange;
  try {
    collected = collectRows(list);
    // A single problem keeps the whole list from being sent. The status names the first, the card
    // shows more of them.
    const [first] = collected.problems;
    if (first) {
      dropPreview();
      showProblems(collected.problems);
      return tell(first.message, 'error');
    }
    request = requestFor(list, collected);
  } catch (error) {
    // Collecting the rows or a lacking category snapshot can throw; the preview that was there is
    // not dropped then.
    return tell(errorMessage(error), 'error');
  }
  dropPreview();
  work.previewScope = inquiry.contextKey();
  // A new generation for a new question; it must be set before `ask` calls `holdAnswer`.
  work.generation += 1;
  tell('正在匹配商品并核对价格…');
  await whileBusy('#ptiPreview', () => ask(request, collected));
}
