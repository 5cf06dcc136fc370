/*
 * Fills the select of results and keeps the chosen run in `state.selectedRun`. `readRuns` stores
 * the list that it gets, draws the options and hands a run to `selectRun`, which brings the note
 * and the export link into step. The list stays in `runs` between readings, so the lookups by id
 * work on what was read last.
 */
import { purchasePaths, type ResultRun } from '../../../contract/purchase';
import { type CurrencyTest, readFor } from '../../core/current';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { shortDayAndTime } from '../../ui/dates/buenos-aires-time';
import { count } from '../../ui/numbers/amounts';
import { presentShop } from '../present-shop';
import { shopAddress } from '../shop-address';

/** Which wholesaler's prices the analysis shows. */

let runs: readonly ResultRun[] = [];
let reading: Promise<void> | null = null;

/** "Luvik · AMBA"; price lists and pages that the shop has added have names of their own. */
export function nameOfRun({ supplier, name, branch }: ResultRun): string {
  // A label that equals the key counts as none; then the run's own name is shown, or the key if
  // that is empty.
  const label = services.supplierLabel(supplier);
  return label === supplier ? name || supplier : [label, branch].filter(Boolean).join(' · ');
}

const endOf = ({ finished_at, started_at }: ResultRun): string => shortDayAndTime(new Date(finished_at || started_at));

const optionOf = (run: ResultRun) =>
  html`<option value="${run.id}">${nameOfRun(run)} · ${endOf(run)} · ${count(run.processed_count)} 件</option>`;

const choice = (): HTMLSelectElement | null => $<HTMLSelectElement>('#resultRunSelect');
const sayInChoice = (text: string): void => setHtml(choice(), html`<option value="">${text}</option>`);

/** Whoever has asked is answered once a run is chosen, also when somebody else has asked since. */
export function loadResultRuns(): Promise<void> {
  // The promise is its own mark: a later call replaces `reading`, and this test turns false.
  const read = readRuns(() => reading === read);
  reading = read;
  return read;
}

async function readRuns(isNewest: CurrencyTest): Promise<void> {
  let listed: ResultRun[] | null;
  try {
    listed = await readFor(presentShop, () => services.api<ResultRun[]>(purchasePaths.resultRuns), isNewest);
  } catch (error) {
    // Options from an earlier reading stay usable after a failure.
    if (runs.length === 0) sayInChoice('没有读到');
    throw error;
  }
  // When a newer call has taken over, this promise follows that one, its failure included.
  if (!listed) return reading ?? undefined;
  runs = listed;
  if (runs.length > 0) setHtml(choice(), html`${runs.map(optionOf)}`);
  else sayInChoice('最近7天暂无结果');
  const isListed = runs.some(({ id }) => id === state.selectedRun);
  // A chosen run that is no longer listed gives way to the first one, or to null when the list is
  // empty.
  selectRun(isListed ? state.selectedRun : (runs[0]?.id ?? null));
  const select = choice();
  // The options were drawn anew, so the select has to be told the choice again.
  if (select) select.value = state.selectedRun ?? '';
}

/** 0 for an unknown run. */
export const offersOfRun = (id: string | null): number => runs.find((run) => run.id === id)?.processed_count ?? 0;

export function selectRun(id: string | null): void {
  state.selectedRun = id;
  // Whether these are a wholesaler's real prices, and which are missing
  const run = runs.find((listed) => listed.id === id);
  setOptionalTextContent('purchaseRunNote', [run?.message, run?.error].filter(Boolean).join(' '));
  const link = $<HTMLAnchorElement>('#exportButton');
  if (!link) return;
  link.href = id ? shopAddress(purchasePaths.resultExport, { run_id: id }) : purchasePaths.resultExport;
  link.classList.toggle('hidden', !id);
}
