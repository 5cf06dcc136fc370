/*
 * Looks up what the chosen supplier sells under a typed code, 50 at a time, and hands the barcode
 * of a picked product to the inquiry. Enter, the run button and the "more" button lead into
 * `search`, which takes the supplier from the shared `itemSearch` and drops an answer that is no
 * longer the newest or finds the dialog closed. Typing in the code box forgets the running request
 * and empties the list, so that rows and code belong together.
 */
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { beginRequest, forgetRequests, itemDialog, itemSearch } from './asking';
import { answers, readItemPage } from './items';

/** On the computer: the dialog itself finds what the chosen supplier sells under a code. */

const pageSize = 50;
/**
 * Start of the page asked for last, not the number of rows shown: "more" goes from 0 to 50, then
 * to 100.
 */
let offset = 0;

const codeBox = (): HTMLInputElement | null => $<HTMLInputElement>('#supplierItemNumberQuery');
const results = (): HTMLElement | null => $('#supplierItemSearchResults');
const more = (): HTMLElement | null => $('#supplierItemSearchMore');

function tell(text: string): void {
  $('#supplierItemSearchStatus')?.replaceChildren(text);
}

function enableSearch(isEnabled: boolean): void {
  const run = $<HTMLButtonElement>('#supplierItemSearchRun');
  if (run) run.disabled = !isEnabled;
}

function hideMore(isHidden: boolean): void {
  const button = more();
  if (button) button.hidden = isHidden;
}

export function clearItemResults(): void {
  offset = 0;
  results()?.replaceChildren();
  hideMore(true);
  tell('');
  // Decided here as well, because a search that has been overtaken leaves the button as it is.
  enableSearch(itemSearch.supplier !== null);
}

async function search(from: number): Promise<void> {
  const { supplier } = itemSearch;
  const code = codeBox()?.value.trim() ?? '';
  if (!supplier || !code) {
    tell(supplier ? '请输入单据上的供方货号。' : '请先选择供应商。');
    return;
  }
  const isNewest = beginRequest('items');
  offset = from;
  enableSearch(false);
  hideMore(true);
  tell('正在查找商品…');
  // A further page is added below the rows that are there; a first page replaces them.
  if (from === 0) results()?.replaceChildren();
  try {
    const page = await readItemPage(supplier, code, from, pageSize);
    if (!isNewest() || !itemDialog()?.open) return;
    // Setting the box from code fires no input event, so its text is compared once more before
    // rows are added.
    if (!answers(page, supplier, code) || codeBox()?.value.trim() !== code) {
      throw new Error('查询条件已变化，请重新查询');
    }
    results()?.append(...page.items.map(({ barcode, name }) => row(String(barcode), name || '未命名商品')));
    tell(page.total > 0 ? `找到 ${page.total} 个匹配商品` : '没有找到该供应商的这个供方货号');
    // With 70 matches the button stays after the first page (0 + 50) and goes after the second (50
    // + 20).
    hideMore(from + page.items.length >= page.total);
    // Focus moves on only for a user who is still in the code box.
    if (document.activeElement === codeBox()) goOn(page.total);
  } catch (error) {
    if (isNewest()) tell(`查询失败：${errorMessage(error)}`);
  } finally {
    if (isNewest()) enableSearch(true);
  }
}

/** Enter opens the only product there is; the next number of the note replaces this one. */
function goOn(found: number): void {
  codeBox()?.select();
  if (found === 1) results()?.querySelector('button')?.focus();
}

/** Whoever types on has read enough of the product. */
function returnToCode({ key, altKey, ctrlKey, metaKey }: KeyboardEvent): void {
  // Printable keys have a name of one character, "Enter" or "ArrowDown" a longer one. Space is
  // left out because it presses the focused button.
  const isTyping = (key.length === 1 && key !== ' ') || key === 'Backspace';
  if (!isTyping || altKey || ctrlKey || metaKey) return;
  // The focus moves during keydown, so the typed character still lands in the box and replaces the
  // selected code.
  codeBox()?.focus();
  codeBox()?.select();
}

function row(barcode: string, name: string): HTMLElement {
  const item = document.createElement('li');
  item.className = 'supplier-row supplier-item-found';
  const text = document.createElement('span');
  const title = document.createElement('strong');
  title.textContent = name;
  const code = document.createElement('small');
  code.textContent = `我方条码：${barcode}`;
  text.append(title, code);
  const open = document.createElement('button');
  open.type = 'button';
  open.className = 'key';
  open.textContent = '查看商品';
  open.setAttribute('aria-label', `查看商品 ${name}`);
  open.addEventListener('click', () => {
    // Closed first, because the page behind a modal dialog can't take the focus.
    itemDialog()?.close();
    inquire(barcode);
  });
  item.append(text, open);
  return item;
}

/** As if the barcode had been typed into the inquiry. */
function inquire(barcode: string): void {
  const inWindows = $('.windows-inquiry-mode[data-inquiry-search-mode="barcode"]');
  const isWindows = inWindows?.checkVisibility() === true;
  const box = $<HTMLInputElement>(isWindows ? '#windowsInquiryInput' : '#globalSearchInput');
  if (box) box.value = barcode;
  (isWindows ? inWindows : $('#globalSearchButton'))?.click();
}

export function startItemResults(): void {
  $('#supplierItemSearchRun')?.addEventListener('click', () => void search(0));
  more()?.addEventListener('click', () => void search(offset + pageSize));
  results()?.addEventListener('keydown', returnToCode);
  codeBox()?.addEventListener('keydown', (event) => {
    // Enter that merely confirms an input method's composition must not search.
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    void search(0);
  });
  codeBox()?.addEventListener('input', () => {
    // Forgotten before the list is emptied, or an answer for the former code could fill it again.
    forgetRequests('items');
    clearItemResults();
  });
}
