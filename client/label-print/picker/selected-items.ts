import type { LabelSelection, SelectionRequest } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { callLabelPrintApi } from '../workbench-state/api';
import { hasWholeList } from '../workbench-state/layout';
import { page } from '../workbench-state/page';
import { isSelected } from '../workbench-state/selection';

const ask = async (request: SelectionRequest): Promise<LabelSelection[]> =>
  (await callLabelPrintApi('selection', request)).items;

/** Exactly those that one query has found. */
async function selectedOf(query_id: Id, selected: string[]): Promise<LabelSelection[]> {
  const items = await ask({ query_id, selected, select_all: false });
  const wanted = new Set(selected);
  if (items.some(({ barcode }) => !wanted.has(barcode))) throw new Error('商品选择结果不一致，请重新查询');
  if (items.length < wanted.size) throw new Error('有的商品已经不在了，请重新查询');
  return items;
}

/** What is chosen, in the order of the list and with the versions of now. */
async function chosenRows(): Promise<LabelSelection[]> {
  const { rows, queryOf, result } = page.products;
  // For a moment after a narrow window was made wider
  if (rows.length < (result?.total ?? 0)) throw new Error('商品尚未完整加载，请重试');
  const chosen = rows.map(({ barcode }) => barcode).filter(isSelected);
  const byQuery = new Map<Id, string[]>();
  for (const barcode of chosen) {
    const query = queryOf.get(barcode);
    if (!query) throw new Error('请重新查询要打印的商品');
    byQuery.set(query, [...(byQuery.get(query) ?? []), barcode]);
  }
  const answers = await Promise.all([...byQuery].map(([query, barcodes]) => selectedOf(query, barcodes)));
  const items = new Map(answers.flat().map((item) => [item.barcode, item]));
  return chosen.flatMap((barcode) => items.get(barcode) ?? []);
}

export async function resolveSelectedLabelItems(): Promise<{ items: LabelSelection[] }> {
  const { result, selected, allSelected } = page.products;
  if (!result) throw new Error('请先加载商品。');
  if (hasWholeList()) return { items: await chosenRows() };
  // A narrow window needn't have read all that is chosen.
  return { items: await ask({ query_id: result.query_id, selected: [...selected], select_all: allSelected }) };
}
