/*
 * Shows the user's draft beside the product that already holds its barcode and returns his
 * decision. askAboutConflict builds a modal dialog from contentOf, and a button's value closes it
 * and becomes the answer. Neither product is changed here: the caller has to act on the answer.
 */
import type { PosProduct } from '../../../contract/editor';
import { html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { same } from '../drafts/comparing';
import { offlineProductFieldLabel } from '../field-labels';
import type { OfflineNewProductDraft } from '../new-products/services';
import { shownValue } from '../shown-values';

/** The barcode was given to another product meanwhile: both are shown, and the user decides. */

type ConflictAnswer = 'same' | 'discard' | 'later';

const compared = [
  ...['name', 'retail_price', 'cost_price', 'specification', 'unit_code', 'category_code', 'short_name'],
] as const;

function row(field: (typeof compared)[number], here: object, there: object): Markup {
  const lists = services.offlineNewProductMetadata();
  // The computer's value comes first, as in the table's head; swapping the two would put each
  // under the other's heading.
  const values = [there, here].map((product) => Reflect.get(product, field));
  // The raw values are compared, by the rules for this field, and not the texts shown.
  const isChanged = !same(field, values[0], values[1]);
  const [computer, own] = values.map((value) => shownValue(field, value, lists));
  return html`<tr class="${isChanged ? 'is-changed' : ''}"><th scope="row">${offlineProductFieldLabel(field)}</th><td>${computer}</td><td>${own}</td></tr>`;
}

const contentOf = ({ product, barcode }: OfflineNewProductDraft, taken: PosProduct): Markup => html`
  <header class="dialog-head"><div><h2 id="newProductConflictTitle">这个条码电脑里已经有了</h2><p class="note">${barcode}</p></div></header>
  <div class="save-page-content">
    <table>
      <thead><tr><th>字段</th><th>电脑里的</th><th>本机填的</th></tr></thead>
      <tbody>${compared.map((field) => row(field, product, taken))}</tbody>
    </table>
    <p>电脑里的商品不会被改动。如果就是同一件，只补上它还没有的照片、供应商、净含量和中文名；价格不一样时，请同步后再打开商品修改。</p>
  </div>
  <footer>
    <button class="key bare" type="button" value="discard">放弃本机这件</button>
    <button class="key" type="button" value="later">先不处理</button>
    <button class="key main" type="button" value="same">就是同一件</button>
  </footer>`;

export function askAboutConflict(draft: OfflineNewProductDraft, taken: PosProduct): Promise<ConflictAnswer> {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame save-page save-review new-product-conflict';
  dialog.setAttribute('aria-labelledby', 'newProductConflictTitle');
  setHtml(dialog, contentOf(draft, taken));
  // showModal throws for a dialog that isn't in the document, so it is appended first.
  document.body.append(dialog);
  dialog.addEventListener('click', ({ target }) => {
    // A click may land on something inside a button, hence the search upwards; a click beside the
    // buttons does nothing.
    const key = target instanceof Element ? target.closest('button') : null;
    if (key) dialog.close(key.value);
  });
  dialog.showModal();
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      // Closing with Escape sets no value, so returnValue stays empty and the answer is 'later'.
      // The promise thus resolves however the dialog is closed, and nothing is discarded without
      // the button for it.
      resolve(dialog.returnValue === 'same' || dialog.returnValue === 'discard' ? dialog.returnValue : 'later');
    });
  });
}
