/*
 * Puts a product search into the promotion editor and hands what the user picks to the caller's
 * `choose`. Typing, the camera, scan events and finished reads lead either to an exact barcode
 * match, taken at once by `#chooseBarcode`, or to `#render`, which asks `#find` for products or a
 * sentence and draws the answer. Which products are selected stays with the caller and is asked
 * anew through `selected()`. The picker itself remembers the mode, the sorting, the order of
 * taking and whether products are still awaited, and it does nothing on opening, closing or
 * scanning while the body is inert.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { motionAllowed } from '../../ui/motion/preference';
import { count } from '../../ui/numbers/amounts';
import { isPhoneLayout } from '../../ui/phone-layout';
import { createIconButton } from '../kit/fields';
import { type PromotionCatalogProduct, promotionLists } from '../lists';
import type { ProductPicker, PromotionEditorUi } from '../services';
import { scanWithCamera } from './camera-scan';
import { LinkedPrices } from './linked-prices';
import { buildPickerPanel, type PickerPanel } from './panel';
import { resultsTable } from './results';
import { firstInOrder, type PickerSort, productMatcher, productOrder, type SearchMode, type SortKey } from './search';
import { SupplierCodes } from './supplier-codes';

/**
 * Limits the rows drawn, not the search: `#find` returns all matches, so the note below the table
 * can tell the full number.
 */
const mostShown = 100;
const productsRead = 'varno:promotion-products-read';
/**
 * Also serves as a mark: `isWaiting` compares the current message with it to tell reading from a
 * failure.
 */
const readingProducts = '正在读取商品…';

/** Every picker in there shows what it finds, now that the shop's products have been read. */
export function refreshProductPickers(root: ParentNode): void {
  // The event doesn't bubble, so each panel is addressed itself; the picker listens on that
  // element.
  for (const panel of root.querySelectorAll('.preview-product-search')) panel.dispatchEvent(new Event(productsRead));
}

export const createProductPicker: PromotionEditorUi['createProductPicker'] = (
  editor,
  body,
  anchor,
  selected,
  choose,
) => {
  const toggle = createIconButton('添加商品', 'preview-picker-toggle', 'plus');
  const row = document.createElement('div');
  row.className = 'preview-picker-anchor';
  // The row takes the anchor's place before the anchor moves into it. The other way round the row
  // would have to be inserted into itself, which the DOM refuses.
  anchor.replaceWith(row);
  row.append(anchor, toggle);
  return new Picker(editor, body, toggle, selected, choose).published;
};

class Picker {
  readonly published: ProductPicker;
  readonly #editor: HTMLElement;
  readonly #body: HTMLElement;
  readonly #toggle: HTMLButtonElement;
  readonly #selected: () => readonly string[];
  /**
   * Answers false when the product wasn't taken in; then `#take` records and redraws nothing.
   */
  readonly #choose: (product: PromotionCatalogProduct) => boolean;
  readonly #panel: PickerPanel;
  /** What the panel was opened with, and gives the focus back to. */
  #trigger: HTMLElement;

  #mode: SearchMode = 'barcode';
  /**
   * With -1 the selected products stand first: for a selected and an unselected one, -1 * (1 - 0)
   * is negative.
   */
  #sort: PickerSort = { key: 'selected', direction: -1 };
  /**
   * Rising numbers by barcode: the first product taken gets 1, the next one 2. Products selected
   * by other ways have no entry and count as 0 in `productOrder`.
   */
  readonly #chosenAt = new Map<string, number>();
  readonly #linkedPrices = new LinkedPrices(() => this.#answered());
  readonly #supplierCodes = new SupplierCodes(() => this.#answered());
  /**
   * Why products may be lacking: being read, or failed. Empty otherwise. `#find` uses it only when
   * nothing matches, so products that are already there can still be found.
   */
  #productsMessage = '';
  /** That message stands where the results would be. */
  #lacksProducts = false;
  /**
   * Keeps the editor from scrolling at every key: after the first list it stays true until the
   * text is emptied or the mode changes.
   */
  #hasComeUp = false;

  constructor(
    editor: HTMLElement,
    body: HTMLElement,
    toggle: HTMLButtonElement,
    selected: () => readonly string[],
    choose: (product: PromotionCatalogProduct) => boolean,
  ) {
    this.#editor = editor;
    this.#body = body;
    this.#toggle = toggle;
    this.#trigger = toggle;
    this.#selected = selected;
    this.#choose = choose;
    this.#panel = buildPickerPanel(editor, {
      changeMode: (mode) => this.#changeMode(mode),
      search: () => this.#search(),
    });
    const { element, field, scanButton } = this.#panel;
    body.append(element);
    toggle.ariaExpanded = 'false';
    toggle.addEventListener('click', () => (element.hidden ? this.#open(toggle) : this.#close()));
    element.addEventListener(productsRead, () => this.#takeProducts());
    field.addEventListener('input', (event) => this.#typed(event));
    scanButton.addEventListener('click', () => this.#scan());
    editor.addEventListener('varno:scan', (event) => this.#takeScan(event));
    // The published picker is itself a function that redraws, with the other members attached. The
    // arrow takes no arguments, so nothing a caller passes can end up as `isFinished`.
    this.published = Object.assign(() => this.#render(), {
      open: (trigger = toggle as HTMLElement) => this.#open(trigger),
      close: () => this.#close(),
      isWaiting: () => this.#lacksProducts && this.#productsMessage === readingProducts,
      element,
      trigger: toggle,
    });
  }

  /**
   * Several buttons may open the same panel. The former one is marked closed here, because
   * `#markOpen` knows only the toggle and the current trigger.
   */
  #open(trigger: HTMLElement): void {
    if (this.#body.inert) return;
    if (trigger !== this.#trigger) this.#trigger.ariaExpanded = 'false';
    this.#trigger = trigger;
    this.#panel.element.hidden = false;
    this.#markOpen(true);
    // Runs up to its first await before it returns, so the reading message is already set when
    // `#changeMode` renders.
    void this.#readProducts();
    this.#changeMode(this.#mode);
    this.#comeUp();
  }

  #close(): void {
    if (this.#body.inert) return;
    this.#panel.element.hidden = true;
    this.#markOpen(false);
    // Emptied before `#render`, which then clears the results and resets what belongs to the old
    // text.
    this.#panel.field.value = '';
    this.#say('');
    this.#render();
    this.#trigger.focus({ preventScroll: true });
  }

  #markOpen(isOpen: boolean): void {
    const sign = rawHtml(icon(isOpen ? 'close' : 'plus', 'small'));
    setHtml(this.#toggle, html`${sign}<span>${isOpen ? '收起查找' : '添加商品'}</span>`);
    for (const button of [this.#toggle, this.#trigger]) button.ariaExpanded = String(isOpen);
  }

  /** Whoever opened the editor may have begun already; then this waits for the same answer. */
  async #readProducts(): Promise<void> {
    if (!window.VarnoPromotionCatalog) return;
    this.#productsMessage = readingProducts;
    try {
      await window.VarnoPromotionCatalog();
      this.#takeProducts();
    } catch (error) {
      this.#productsMessage = `商品没有读取成功：${connectionErrorText(error)}`;
      this.#answered();
    }
  }

  #takeProducts(): void {
    const { element, status } = this.#panel;
    // The status line is cleared only if it still shows this message; a later one stays. The
    // comparison needs the old message, so it comes before the reset.
    if (this.#productsMessage && status.textContent === this.#productsMessage) this.#say('');
    this.#productsMessage = '';
    // A barcode may have been typed or scanned before there was anything to find.
    const isTaken = this.#lacksProducts && !element.hidden && this.#chooseBarcode(false);
    if (!isTaken) this.#answered();
  }

  #changeMode(mode: SearchMode): void {
    if (mode !== this.#mode) this.#hasComeUp = false;
    this.#mode = mode;
    this.#panel.showMode(mode);
    // Asked for before rendering, so that `#render` can already show that the codes are being
    // read. Later calls return at once unless the reading failed.
    if (mode === 'supplier_code') void this.#supplierCodes.read();
    this.#render();
    this.#panel.field.focus({ preventScroll: true });
  }

  #typed(event: Event): void {
    this.#say('');
    // While an input method is composing, the text isn't yet what the user means, so nothing is
    // searched.
    if (event instanceof InputEvent && event.isComposing) return;
    if (!this.#chooseBarcode(false)) this.#render();
  }

  #search(): void {
    if (this.#chooseBarcode(true)) return;
    this.#render(true);
    if (isPhoneLayout()) {
      this.#panel.field.blur();
      return;
    }
    // Buttons of selected products are disabled and don't count: of three found with two selected,
    // the third is taken. The click bubbles to the row, which holds the listener.
    const buttons = this.#panel.results.querySelectorAll<HTMLButtonElement>('tbody button:enabled');
    if (buttons.length === 1) buttons[0]?.click();
  }

  /** A whole barcode is taken at once, unless more digits may follow. Answers whether there was one. */
  #chooseBarcode(isFinished: boolean): boolean {
    const barcode = this.#panel.field.value.trim();
    if (this.#mode !== 'barcode' || !barcode) return false;
    const product = promotionLists.products.find((known) => known.barcode === barcode);
    // With 779 and 7790 in the shop, typing 779 waits for another digit; a finished search or a
    // scan takes 779.
    if (!product || (!isFinished && beginsBarcode(barcode))) return false;
    this.#lacksProducts = false;
    if (this.#selected().includes(barcode)) this.#render();
    else this.#take(product);
    // `select` would take the cursor too, and bring the phone's keyboard after a scan.
    this.#panel.field.setSelectionRange(0, barcode.length);
    return true;
  }

  #take(product: PromotionCatalogProduct): void {
    const { field, results } = this.#panel;
    // Asked before `#render` replaces the rows, since afterwards the pressed button is no longer
    // in the results.
    const isPressed = results.contains(document.activeElement);
    if (!this.#choose(product)) return;
    this.#chosenAt.set(product.barcode, this.#chosenAt.size + 1);
    this.#render();
    // The pressed key is gone, and with it the cursor; the next word can follow at once.
    if (isPressed && !isPhoneLayout() && !this.#panel.element.hidden) field.select();
    results.scrollTop = 0;
    // Setting things by code fires no event; this one bubbles, so listeners on the body or above
    // it learn of the change.
    this.#body.dispatchEvent(new Event('input', { bubbles: true }));
    this.#comeUp();
  }

  #scan(): void {
    if (this.#body.inert) return;
    this.#panel.field.blur();
    void scanWithCamera({
      editor: this.#editor,
      button: this.#panel.scanButton,
      statusLine: this.#panel.status,
      say: (message) => this.#say(message),
      take: (barcode) => this.#takeCode(barcode),
    });
  }

  /** A scanner types wherever the cursor is, also into an amount; the code is meant for the open search. */
  #takeScan(event: CustomEvent<string>): void {
    // A scan that another listener has already claimed is left to it; `preventDefault` claims it
    // here.
    if (this.#panel.element.hidden || this.#body.inert || event.defaultPrevented) return;
    event.preventDefault();
    this.#takeCode(event.detail);
  }

  #takeCode(barcode: string): void {
    // Set directly, as `#changeMode` would also focus the field.
    this.#mode = 'barcode';
    this.#panel.showMode('barcode');
    this.#panel.field.value = barcode;
    // Must be asked before `#chooseBarcode`, which may add the product; otherwise a newly taken
    // one would be reported as already there.
    const isInActivity = this.#selected().includes(barcode);
    const isKnown = this.#chooseBarcode(true);
    if (!isKnown) this.#render(true);
    if (isInActivity) this.#say('这件商品已经在活动里');
    else this.#say(isKnown ? '' : this.#productsMessage || '没有找到该商品，请核对条码。');
  }

  #say(message: string): void {
    const { status } = this.#panel;
    status.textContent = message;
    // The scanner hides its own message there at the next try.
    status.classList.remove('hidden');
  }

  /** After an answer that the results may depend on. */
  #answered(): void {
    // An answer may arrive after the editor was removed or the panel closed; then there is nothing
    // to draw.
    const { element } = this.#panel;
    if (element.isConnected && !element.hidden) this.#render();
  }

  /** With `isFinished` the user has typed all that he wants to. */
  #render(isFinished = false): void {
    const { field, results } = this.#panel;
    const text = field.value.trim();
    const { scrollTop } = results;
    if (!text || this.#mode !== 'linked_price') this.#linkedPrices.forget();
    if (!text) this.#hasComeUp = false;
    const found = text ? this.#find(text, isFinished) : null;
    // True only when the missing products are the reason for an empty result. `#takeProducts` then
    // tries the barcode again, and `isWaiting` relies on it.
    this.#lacksProducts = found !== null && found === this.#productsMessage;
    results.hidden = found === null;
    if (typeof found === 'string') results.textContent = found;
    else if (found) {
      this.#show(found, isFinished);
      results.scrollTop = scrollTop;
      if (!this.#hasComeUp) this.#comeUp();
      this.#hasComeUp = true;
    } else results.replaceChildren();
  }

  /** The products, what to say in their place, or null for nothing at all. */
  #find(text: string, isFinished: boolean): PromotionCatalogProduct[] | string | null {
    // Comes before the matching, because it writes the codes into the very products that are
    // matched.
    if (this.#mode === 'supplier_code') this.#supplierCodes.complete();
    const linked = this.#mode === 'linked_price' ? this.#linkedPrices.find(text, isFinished) : null;
    if (linked && !linked.barcodes) return linked.error ?? '正在查询价格联动…';
    const products = promotionLists.products.filter(productMatcher(this.#mode, text, linked?.barcodes));
    if (products.length > 0) return products;
    if (this.#productsMessage) return this.#productsMessage;
    // 77 may still become 779, so an unfinished beginning shows nothing instead of "not found".
    if (this.#mode === 'barcode' && !isFinished && beginsBarcode(text)) return null;
    return (this.#mode === 'supplier_code' && this.#supplierCodes.message) || '没有找到商品';
  }

  #show(found: readonly PromotionCatalogProduct[], isFinished: boolean): void {
    const { results } = this.#panel;
    const selected = new Set(this.#selected());
    const table = resultsTable({
      products: firstInOrder(found, mostShown, productOrder(this.#sort, selected, this.#chosenAt)),
      selected,
      sort: this.#sort,
      sortBy: (key) => this.#sortBy(key, isFinished),
      choose: (product) => this.#take(product),
    });
    results.replaceChildren(table);
    if (found.length <= mostShown) return;
    const note = document.createElement('p');
    note.textContent = `共 ${count(found.length)} 款，先显示 ${mostShown} 款。多输入几个字会更准。`;
    results.append(note);
  }

  #sortBy(key: SortKey, isFinished: boolean): void {
    // A new column starts ascending, but "selected" starts with -1 to put the selected ones on
    // top. Pressing price twice gives 1, then -1.
    const first = key === 'selected' ? -1 : 1;
    this.#sort = { key, direction: key === this.#sort.key ? (this.#sort.direction === 1 ? -1 : 1) : first };
    this.#render(isFinished);
    // The pressed header was replaced by `#render`; its successor gets the focus, so that the
    // keyboard user can go on.
    this.#panel.results.querySelector<HTMLElement>(`[data-sort-key="${key}"]`)?.focus();
  }

  /** To the top of the editor, where a phone's keyboard leaves room for the results. */
  #comeUp(): void {
    // With the panel's top at 300 and the body's at 100, the body scrolls by 186. A panel that is
    // already high enough gives 1 or less and stays, so this never scrolls back up.
    const distance = this.#panel.element.getBoundingClientRect().top - this.#body.getBoundingClientRect().top - 14;
    if (distance > 1) this.#body.scrollBy({ top: distance, behavior: motionAllowed() ? 'smooth' : 'instant' });
  }
}

/**
 * The text itself doesn't count, only longer barcodes that begin with it.
 */
function beginsBarcode(text: string): boolean {
  return promotionLists.products.some(({ barcode }) => barcode !== text && barcode.startsWith(text));
}
