import type { CatalogSearchMode } from '../../../contract/inquiry';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { hasPhonePage, isWideLayout } from '../workbench-state/layout';
import { isLocked, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { labelSubPage } from '../workbench-state/sub-pages';
import { runPageTask } from '../workbench-state/tasks';
import { loadLabelProducts } from './loading';

/** Finds products for the list by what is typed or scanned. */

type TextMode = Exclude<CatalogSearchMode, 'category'>;

const placeholders: Readonly<Record<TextMode, string>> = {
  barcode: '输入或扫描商品条码',
  keyword: '输入商品关键词',
  internal: '输入商品内部码',
  similar: '输入价格联动码',
  supplier: '输入供方货号',
};
const keys: Readonly<Record<string, TextMode>> = { F1: 'barcode', F2: 'keyword', F3: 'internal', F4: 'similar' };

let mode: TextMode = 'barcode';

export const labelSearchMode = (): TextMode => mode;

const box = (): HTMLInputElement | null => $('#lpDesktopSearch');
const modeKeys = () => document.querySelectorAll<HTMLButtonElement>('#labels [data-label-search-mode]');
const isTextMode = (name: unknown): name is TextMode => typeof name === 'string' && Object.hasOwn(placeholders, name);

export function setLabelSearchMode(chosen: TextMode): void {
  mode = chosen;
  const field = box();
  if (field) field.placeholder = placeholders[chosen];
  for (const key of modeKeys()) key.ariaPressed = String(key.dataset.labelSearchMode === chosen);
}

/** What is scanned next takes the place of this text. On a phone the keyboard makes room for what is found. */
function leaveBox(hasText: boolean): void {
  if (hasPhonePage() && hasText) {
    box()?.blur();
    return;
  }
  box()?.focus({ preventScroll: true });
  box()?.select();
}

export async function runLabelSearch(
  chosen: CatalogSearchMode = mode,
  text = box()?.value.trim() ?? '',
): Promise<void> {
  // Whoever is quicker than the line needn't press twice.
  if (!page.initialised) await services.loadLabelPage();
  if (isLocked()) return;
  if (chosen !== 'category') setLabelSearchMode(chosen);
  leaveBox(text !== '');
  if (text) await runPageTask(() => loadLabelProducts({ mode: chosen, text }));
  else setStatus(hasPhonePage() ? `${placeholders[mode]}，再点搜索。` : `${placeholders[mode]}，再按回车。`);
}

const isShown = (): boolean => labelSubPage('print')?.checkVisibility() === true;
const openDialog = (): Element | null => document.querySelector('dialog[open]');

function followKey(event: KeyboardEvent): void {
  const chosen = keys[event.key];
  const isModified = event.altKey || event.ctrlKey || event.metaKey || event.shiftKey;
  if (!chosen || isModified || event.isComposing || !isWideLayout() || !isShown() || openDialog()) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!event.repeat) void runLabelSearch(chosen);
}

/** Who scans along a shelf doesn't look at the screen: "nothing found" mustn't keep the next code out. */
function closeEmptyResults(): void {
  const found = $<HTMLDialogElement>('#lpFound[open]');
  if (!found?.querySelector('[data-label-code]')) found?.close();
}

/** Whoever scans is faster than the line: each code waits for the one before. */
const scanned: string[] = [];

async function findScanned(): Promise<void> {
  for (let [code] = scanned; code !== undefined; [code] = scanned) {
    closeEmptyResults();
    if (!page.initialised) await services.loadLabelPage();
    // While labels are being printed, a phone doesn't show the list.
    if (isLocked() || openDialog() || !$('#lpRows')?.checkVisibility())
      services.notice(`条码 ${code} 没有加入列表。请先完成眼前的操作，再扫一次。`, true);
    else await findBarcode(code);
    scanned.shift();
  }
}

function findBarcode(code: string): Promise<void> {
  const field = box();
  if (field) field.value = code;
  return runLabelSearch('barcode');
}

/** A scanner's code joins the list wherever the cursor stands, and whatever was looked for before. */
export function takeLabelScan(code: string): boolean {
  const isForOthers = openDialog()?.closest('#labels') === null;
  if (!isShown() || isForOthers) return false;
  scanned.push(code);
  if (scanned.length === 1) void findScanned();
  return true;
}

function takeScan(event: CustomEvent<string>): void {
  if (!event.defaultPrevented && takeLabelScan(event.detail)) event.preventDefault();
}

export function startSearch(): void {
  setLabelSearchMode(mode);
  for (const key of modeKeys()) {
    const { labelSearchMode } = key.dataset;
    if (isTextMode(labelSearchMode)) key.addEventListener('click', () => void runLabelSearch(labelSearchMode));
  }
  box()?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    void runLabelSearch();
  });
  document.addEventListener('keydown', followKey, true);
  box()?.addEventListener('varno:scan', takeScan);
  document.addEventListener('varno:scan', takeScan);
}
