import { $ } from '../../core/dom';
import { barcodeOf, editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { isPanelShown } from '../../core/navigation/shown-area';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { isTextEditable } from '../../ui/text-fields/text-edit-menu';
import { dismissInquirySearchKeyboard, inquirySearchInput, returnCursorToSearch } from '../search-box/box';
import { inquirySearchMode, setInquirySearchMode } from '../search-box/modes';
import { searchTyped } from './inputs';

/** A product that is scanned opens, wherever the cursor is: in the search box, on the bare page or in another product. */

/** Scanned while another product was open. */
let nextCode = '';

async function lookUp(code: string): Promise<void> {
  // Its page would lie over the product.
  services.stopBarcodeScanner();
  if (!isPanelShown('priceSearch')) await services.switchTab('priceSearch', { load: false });
  // No product has its barcode among its words.
  if (['keyword', 'sales'].includes(inquirySearchMode())) setInquirySearchMode('barcode', { focus: false });
  const input = inquirySearchInput();
  if (input) input.value = code;
  dismissInquirySearchKeyboard();
  returnCursorToSearch();
  searchTyped();
}

/** Called when the editor has closed: true when the product that was scanned meanwhile takes its place. */
export function openNextScanned(): boolean {
  const code = nextCode;
  nextCode = '';
  if (code) void lookUp(code);
  return code !== '';
}

const saveFirst = (code: string) => ({
  icon: '存',
  title: '先保存这件商品？',
  message: `您改的内容还没有保存。扫到的 ${code} 随后打开。`,
  confirmText: '保存，再开下一件',
  cancelText: '继续填写',
});

async function moveOnTo(code: string): Promise<void> {
  // Scanners like to read a code twice.
  if (code === barcodeOf(editorForm())) return;
  nextCode = code;
  // It closes by itself.
  if (state.posEditorSavePending) return;
  if (!isEditorOpen() || !services.hasTypedProductInput()) services.closePosProductEditor();
  else if (await services.showVarnoConfirm(saveFirst(code))) $('#savePosProductDesktop')?.click();
}

const isProductOnItsWay = (): boolean => Boolean(state.posProductOpenPromise);

/** Other areas take the scans that are meant for them, and an open question takes none. */
function isForInquiry(): boolean {
  const dialog = lastOpenDialog();
  if (dialog && dialog !== editorDialog()) return false;
  const mayOpen = state.dashboard?.features?.price_search !== false;
  return isPanelShown('priceSearch') || (isPanelShown('overview') && mayOpen);
}

function takeScan(event: CustomEvent<string>): void {
  if (event.defaultPrevented || !isForInquiry()) return;
  event.preventDefault();
  const { detail: code } = event;
  const isDone = isEditorOpen() || isProductOnItsWay() ? moveOnTo(code) : lookUp(code);
  isDone.catch(showFailure);
}

/** What is typed on the bare page is meant for the search box. */
function followTyping({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
  const isText = key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey;
  if (isText && !isTextEditable(target) && !(target instanceof HTMLSelectElement)) returnCursorToSearch();
}

export function startScans(): void {
  document.addEventListener('varno:scan', takeScan);
  document.addEventListener('keydown', followTyping);
  for (const box of document.querySelectorAll<HTMLElement>('#globalSearchInput, #windowsInquiryInput')) {
    box.addEventListener('varno:scan', takeScan);
  }
}
