/*
 * Reads the products that share a code, lists them with ticks in a dialog and passes the chosen
 * ones to the batch workspace. The checkboxes themselves hold the choice; `LinkedProductList`
 * keeps no copy and reads them when asked. Its status line shows either the summary given to
 * `show` or an error. The limit per batch is kept in two places, for single ticks and for ticking
 * all.
 */
import { mostBatchProducts } from '../../../contract/catalog';
import { type InquiryRow, inquiryPaths, type SimilarProducts } from '../../../contract/inquiry';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { money } from '../../ui/numbers/amounts';

/** Products with the same code, of which the user ticks those whose prices are to change together. */

export async function readSimilarProducts(code: string): Promise<InquiryRow[]> {
  // URLSearchParams escapes the code, so A&B is sent as code=A%26B and stays one value.
  const { items } = await services.api<SimilarProducts>(
    `${inquiryPaths.similarProducts}?${new URLSearchParams({ code })}`,
    {
      preserveDatabaseSessionOnForbidden: true,
    },
  );
  return items;
}

/** `mark` names the rows and their ticks for whoever looks for them. */
function productRow({ barcode, name, retail_price: price }: InquiryRow, mark: 'select' | 'related'): Markup {
  const [row, tick] =
    mark === 'select'
      ? [html`data-similar-product="${barcode}"`, html`data-similar-select="${barcode}"`]
      : [null, html`data-related-product="${barcode}"`];
  return html`<label class="tick similar-product" ${row}>
    <input type="checkbox" value="${barcode}" ${tick}><i>${rawHtml(icon('check'))}</i>
    <span class="similar-product-info"><b>${name}</b><span class="similar-product-details"><small>条码 ${barcode}</small> · ${money(price)}</span></span>
  </label>`;
}

const tooMany = '每批最多勾选50件，请手动选择并分批修改。';

export class LinkedProductList {
  readonly #list: HTMLElement | null;
  readonly #status: HTMLElement | null;
  /** What the status line says while nothing is wrong. */
  #summary = '';
  products: readonly InquiryRow[] = [];

  constructor(dialog: HTMLDialogElement) {
    this.#list = dialog.querySelector('.similar-product-list');
    this.#status = dialog.querySelector('[role="status"]');
    // Listens on the list element, which stays while `show` replaces the rows, so listening once
    // is enough.
    this.#list?.addEventListener('change', ({ target }) => {
      if (target instanceof HTMLInputElement) this.#limit(target);
    });
  }

  /**
   * Draws all rows anew and unticked, so an earlier choice is lost.
   */
  show(products: readonly InquiryRow[], mark: 'select' | 'related', summary: string): void {
    this.products = products;
    this.#summary = summary;
    this.tell(summary);
    setHtml(this.#list, html`${products.map((product) => productRow(product, mark))}`);
    this.#list?.scrollTo(0, 0);
  }

  tell(message: string, isError = false): void {
    this.#status?.replaceChildren(message);
    this.#status?.classList.toggle('error', isError);
  }

  get ticked(): string[] {
    return this.#ticks.filter(({ checked }) => checked).map(({ value }) => value);
  }

  /**
   * Above the limit it changes no tick rather than picking the first 50. It has to check for
   * itself, because setting `checked` in code fires no change event and `#limit` doesn't run.
   */
  tickAll(isOn: boolean): void {
    if (isOn && this.products.length > mostBatchProducts) {
      this.tell(tooMany, true);
      return;
    }
    for (const tick of this.#ticks) tick.checked = isOn;
    this.tell(this.#summary);
  }

  get #ticks(): HTMLInputElement[] {
    return [...(this.#list?.querySelectorAll('input') ?? [])];
  }

  /**
   * Runs when the tick is already set, so the 51st makes the count 51 and is taken back. Any
   * change within the limit brings the summary back in place of an error.
   */
  #limit(tick: HTMLInputElement): void {
    const isTooMany = this.ticked.length > mostBatchProducts;
    if (isTooMany) tick.checked = false;
    this.tell(isTooMany ? tooMany : this.#summary, isTooMany);
  }
}

export const cannotChange = '当前无法进入批量修改，请检查连接及修改权限。';

/** The workspace lives in the inquiry; false when it can't be opened. */
export async function openBatchWith(products: readonly InquiryRow[], barcodes: readonly string[]): Promise<boolean> {
  if (!isPanelShown('priceSearch')) await services.switchTab('priceSearch', { load: false });
  // A workspace that isn't there counts as a refusal, so callers have one case to handle.
  return window.VarnoBatchPriceWorkspace?.openForProducts(products, barcodes) ?? false;
}
