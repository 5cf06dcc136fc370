/*
 * Shows what a search has found in a dialog, where the user ticks products and passes them on to
 * the list. Opening keeps the rows, the ticks and the page in one shared object, from which the
 * drawing and the keys work; closing clears it. Ticks are kept by barcode, so they outlast a turn
 * of the page. Confirming hands the chosen rows to the function that came with them.
 */
import type { LabelProductRow } from '../../../contract/label-print';
import { $, html, type Markup, setHtml, setOptionalTextContent } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { holdPage } from '../workbench-state/context';
import { hasPhonePage } from '../workbench-state/layout';
import { isLocked } from '../workbench-state/page';
import { runPageTask } from '../workbench-state/tasks';
import { formatLabelCell } from './cells';
import { readLabelTableSettings } from './settings';
import { labelTick } from './table';

/** Among what a search has found the user chooses the products that join the list. */

const pageRows = 50;
const mostAtOnce = 500;

interface Found {
  readonly rows: readonly LabelProductRow[];
  /**
   * Tells whether the page is still the one on which the dialog was opened.
   */
  readonly isCurrent: () => boolean;
  readonly join: (chosen: readonly LabelProductRow[]) => void;
  /**
   * Barcodes, from all pages of the results.
   */
  readonly ticked: Set<string>;
  index: number;
}

/**
 * Null while no results are open; the functions below then do nothing.
 */
let found: Found | null = null;

const dialog = (): HTMLDialogElement | null => $('#lpFound');
const key = (name: string): HTMLButtonElement | null => $(`#lpFound [data-lp-found="${name}"]`);

export function openSearchResults(
  rows: readonly LabelProductRow[],
  join: (chosen: readonly LabelProductRow[]) => void,
): void {
  dialog()?.close();
  found = { rows, isCurrent: holdPage(), join, ticked: new Set(), index: 0 };
  draw();
  dialog()?.showModal();
  // The first tick box gets the focus, or the list itself when nothing was found.
  ($('#lpFoundRows [data-label-code]') ?? $('#lpFoundRows'))?.focus();
}

function rowMarkup(row: LabelProductRow, isTicked: boolean): Markup {
  const { barcode, name, specification, unit } = row;
  return html`<li${isTicked && html` class="chosen"`}>${labelTick(row, isTicked)}
    <p><b class="one-line" title="${name}">${name || barcode}</b><small>${storedDecimal(specification)} ${unit} · ${barcode}</small></p>
    <strong>${formatLabelCell(row, 'retail_price', readLabelTableSettings())}</strong></li>`;
}

const nothing = html`<li class="lp-found-none">没有找到商品，换个内容或查询方式再试。</li>`;

function draw(): void {
  if (!found) return;
  const { rows, ticked, index } = found;
  // The slice stops at the end of the rows by itself: of 120 results the third page shows 20.
  const shown = rows.slice(index * pageRows, (index + 1) * pageRows);
  setHtml(
    $('#lpFoundRows'),
    shown.length > 0 ? html`${shown.map((row) => rowMarkup(row, ticked.has(row.barcode)))}` : nothing,
  );
  setOptionalTextContent('lpFoundCount', `找到 ${count(rows.length)} 件`);
  tell();
}

/**
 * Counted from 0: 50 rows give 0, 51 give 1, and no rows give 0 as well.
 */
const lastPage = (rows: readonly unknown[]): number => Math.max(0, Math.ceil(rows.length / pageRows) - 1);

/**
 * Brings the texts and keys up to date without drawing the rows again. A problem takes the place
 * of the number chosen until the next call.
 */
function tell(problem = ''): void {
  if (!found) return;
  const { rows, ticked, index } = found;
  setOptionalTextContent('lpFoundSummary', problem || `已选 ${count(ticked.size)} 件`);
  setOptionalTextContent('lpFoundPage', `第 ${index + 1} / ${lastPage(rows) + 1} 页`);
  const off = {
    previous: index === 0,
    next: index === lastPage(rows),
    confirm: ticked.size === 0 || ticked.size > mostAtOnce,
  };
  for (const [name, isOff] of Object.entries(off)) {
    const control = key(name);
    if (control) control.disabled = isOff;
  }
}

function turn(step: -1 | 1): void {
  if (!found) return;
  // Kept within the pages, so a step beyond either end stays where it is.
  found.index = Math.min(lastPage(found.rows), Math.max(0, found.index + step));
  draw();
  $('#lpFoundRows')?.scrollTo({ top: 0 });
}

function tickAll(): void {
  if (!found) return;
  // Refused as a whole rather than ticking the first 500, which would leave out the rest without a
  // word.
  if (found.rows.length > mostAtOnce) {
    tell('结果超过500件，请逐页勾选需要的商品。');
    return;
  }
  // Ticks the rows of all pages, not just those on show.
  for (const { barcode } of found.rows) found.ticked.add(barcode);
  draw();
}

function tickNone(): void {
  found?.ticked.clear();
  draw();
}

function confirm(): void {
  // Kept here because closing the dialog clears the shared object.
  const taken = found;
  dialog()?.close();
  // The page may have become locked or have changed while the dialog was open; the choice is then
  // dropped.
  if (!taken || isLocked() || !taken.isCurrent()) return;
  // In the order in which they were found, whatever the order of ticking.
  const chosen = taken.rows.filter(({ barcode }) => taken.ticked.has(barcode));
  void runPageTask(() => taken.join(chosen));
}

/**
 * Keyed by the data-lp-found value of the pressed key; a name without an entry does nothing.
 */
const acts: Readonly<Record<string, () => void>> = {
  close: () => dialog()?.close(),
  previous: () => turn(-1),
  next: () => turn(1),
  all: tickAll,
  none: tickNone,
  confirm,
};

function followTick({ target }: Event): void {
  const barcode = target instanceof HTMLInputElement ? target.dataset.labelCode : undefined;
  if (!found || barcode === undefined || !(target instanceof HTMLInputElement)) return;
  if (target.checked) found.ticked.add(barcode);
  else found.ticked.delete(barcode);
  // Only this row is marked, so the list keeps its scroll position and the focus.
  target.closest('li')?.classList.toggle('chosen', target.checked);
  tell();
}

function followPress({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  const name = target.closest<HTMLElement>('[data-lp-found]')?.dataset.lpFound;
  // A press on the rest of a row is passed on to its tick box. Within a label the browser does
  // that already, and a second click would undo the tick.
  if (name) acts[name]?.();
  else if (!target.closest('label')) target.closest('li')?.querySelector<HTMLElement>('[data-label-code]')?.click();
}

/**
 * The listeners sit on the dialog and not on the rows, which are replaced at each drawing.
 */
export function startSearchResults(): void {
  dialog()?.addEventListener('change', followTick);
  dialog()?.addEventListener('click', followPress);
  dialog()?.addEventListener('close', () => {
    found = null;
    // What is typed or scanned next takes the place of what was looked for; a phone's keyboard would cover the list.
    if (!hasPhonePage()) $<HTMLInputElement>('#lpDesktopSearch')?.select();
    setHtml($('#lpFoundRows'), html``);
  });
}
