/*
 * Builds the markup of one new product for the list. The words, the state and the choice of keys
 * come from card-texts; here they are joined with the photo, the prices and the shop's lists.
 * Nothing is listened to here: each button carries a data attribute named after its action, by
 * which a click can be told apart.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { money, percentage } from '../../ui/numbers/amounts';
import { checkedImage } from '../new-product-fields/product-rules';
import type { OfflineNewProductDraft } from '../new-products/services';
import { shownValue } from '../shown-values';
import {
  type CardLine,
  detailLinesOf,
  furtherFieldsOf,
  keysOf,
  type NewProductAction,
  type NewProductKey,
  notesOf,
  stageOf,
} from './card-texts';

/** One new product in the list: what was typed, how far it has come, and what can be done. */

type Draft = OfflineNewProductDraft;

/**
 * checkedImage throws on an image it refuses; the draft is then shown without a photo, just like
 * one that has none.
 */
function photoAddress({ image }: Draft): string {
  try {
    return checkedImage(image ?? null)?.data_url ?? '';
  } catch {
    // The list shows the rest of the product.
    return '';
  }
}

const lineMarkup = ({ label, value }: CardLine): Markup => html`<div><dt>${label}</dt><dd>${value}</dd></div>`;
/**
 * Number.isFinite doesn't convert, so a price that is null, missing or still a string shows as a
 * dash instead of a wrong amount.
 */
const amount = (value: unknown): string => (Number.isFinite(value) ? money(value) : '—');
const share = (value: unknown): string => (Number.isFinite(value) ? percentage(Number(value)) : '—');

const quietKeys: readonly NewProductAction[] = ['skip', 'discard'];

function keyMarkup({ action, text }: NewProductKey): Markup {
  const look = quietKeys.includes(action) ? 'key bare' : 'key';
  // The attribute's name goes in as raw markup, which is possible because action comes from the
  // fixed list of actions; the text goes through the template as a value.
  return html`<button class="${look}" type="button" ${rawHtml(`data-local-new-${action}`)}>${text}</button>`;
}

export function localNewProductPreview(draft: Draft, lists: PosProductMetadata | null): Markup {
  const { product, barcode } = draft;
  // The stage's icon is renamed because icon is already the function that draws it.
  const { label, look, icon: sign } = stageOf(draft);
  const photo = photoAddress(draft);
  const size = `${shownValue('specification', product.specification, lists)} ${shownValue('unit_code', product.unit_code, lists)}`;
  // Worked out before the template, since its length decides whether the fold for further fields
  // appears at all.
  const further = furtherFieldsOf(draft, lists);
  return html`<h3>${product.name}</h3>
    <p class="pending-save-state"><span>${barcode}</span><span class="state ${look}">${rawHtml(icon(sign, 'small'))}${label}</span></p>
    <div class="new-product-facts">
      ${photo && html`<img src="${photo}" alt="商品照片">`}
      <div>
        <p>${size}　${shownValue('category_code', product.category_code, lists)}</p>
        <dl class="new-product-figures">
          <div class="on-strip"><dt>零售价</dt><dd>${amount(product.retail_price)}</dd></div>
          <div><dt>成本价</dt><dd>${amount(product.cost_price)}</dd></div>
          <div><dt>利润</dt><dd>${share(product.profit_percent)}</dd></div>
        </dl>
      </div>
    </div>
    <dl class="new-product-lines">${detailLinesOf(draft).map(lineMarkup)}</dl>
    ${
      further.length > 0 &&
      html`<details class="new-product-further"><summary>其他资料<span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span></summary><dl class="new-product-lines">${further.map(lineMarkup)}</dl></details>`
    }
    ${notesOf(draft).map((note) => html`<p class="pending-save-notes">${note}</p>`)}
    <div class="pending-save-keys">${keysOf(draft).map(keyMarkup)}</div>`;
}
