/*
 * Turns one sold line and one column into a table cell. content picks the text and the class by
 * the column's key, and salesDetailsCell wraps them in a td that also carries key and label as
 * data attributes.
 */
import type { SalesDetailLine } from '../../../contract/sales';
import { html, type Markup } from '../../core/dom';
import type { SalesTableColumn } from '../documents/preferences';
import { specificationWithUnit } from '../receipt-cards/specification';
import { salesCount, salesDetailsMoney } from '../session/amounts';
import { salesDetailsMinuteTime } from '../session/dates';
import { salesDetailsFullProductName } from '../session/product-name';
import { salesDetailsCatalogProduct } from './catalog-product';

const none = '—';

/**
 * Specification and unit are each taken from the phone's copy first and from the line when the
 * copy has null or nothing, so one text may mix both sources. The dash appears when the joined
 * text is empty.
 */
function salesDetailsProductSpecification(line: SalesDetailLine): string {
  const product = salesDetailsCatalogProduct(line);
  return specificationWithUnit(product?.specification ?? line.specification, product?.unit ?? line.unit) || none;
}

/**
 * Numbers go in as they were formatted, while plain and strong put a dash in place of an empty
 * text.
 */
const numeric = (text: string): readonly [Markup, string] => [html`${text}`, 'is-number'];
const plain = (text: string): readonly [Markup, string] => [html`${text || none}`, ''];
const strong = (text: string): readonly [Markup, string] => [html`<b>${text || none}</b>`, ''];

function content(line: SalesDetailLine, key: string): readonly [text: Markup, look: string] {
  switch (key) {
    case 'barcode':
      return [html`<code>${line.barcode || none}</code>`, ''];
    case 'sold_at':
      return plain(salesDetailsMinuteTime(line.sold_at));
    case 'name':
      return strong(salesDetailsFullProductName(line));
    case 'specification':
      return plain(salesDetailsProductSpecification(line));
    case 'quantity':
      return numeric(salesCount(line.quantity));
    case 'unit_price':
    case 'original_price':
    case 'discount_amount':
    case 'surcharge_amount':
      return numeric(salesDetailsMoney(line[key]));
    case 'line_amount':
      return [html`${salesDetailsMoney(line.line_amount)}`, 'is-number is-amount'];
    case 'category':
      // Missing parts are filtered out before joining: 12 and Milk give 12 · Milk, Milk alone has
      // no separator, and neither gives the dash.
      return plain([line.category_code, line.category_name].filter(Boolean).join(' · '));
    case 'receipt_no':
    case 'product_name':
      return strong(line[key]);
    case 'register':
      return plain(line.register);
    // An unknown key still yields a cell, so the row stays in step with its columns.
    default:
      return [html``, ''];
  }
}

export function salesDetailsCell(line: SalesDetailLine, { key, label }: SalesTableColumn): Markup {
  const [text, look] = content(line, key);
  return html`<td class="${look}" data-sales-key="${key}" data-label="${label}">${text}</td>`;
}
