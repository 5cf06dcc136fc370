/*
 * Builds the rows for single articles and for combos and puts them into their table bodies. Each
 * draw replaces the whole body, and a body without rows gets a single message row instead. The
 * bind button of an article carries its code and search words as data attributes, so a click
 * handler needs nothing but the button.
 */
import type { PdfCatalog, PdfCombo, PdfItem } from '../../../contract/price-lists';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { count, money, percent } from '../../ui/numbers/amounts';
import { fileAddress } from './addresses';

/** The two tables of a price list. On the phone each cell names itself, as there are no heads. */

function itemRow(item: PdfItem, list: string): Markup {
  const { page, code, name, detail, units_per_box, box_count, price, original_price, status } = item;
  // A missing part is left out together with its space; without both the query is empty.
  const query = [item.search_name, item.search_specification].filter(Boolean).join(' ');
  // One box is taken for granted: a box_count of 1 adds nothing to the units, while 3 adds "× 3
  // 箱".
  return html`<tr>
    <td class="num pdf-number"><a href="${fileAddress(list, page)}" target="_blank" rel="noopener" title="打开原 PDF 第 ${page} 页">${page}</a></td>
    <td class="pdf-code">${code}</td>
    <td class="pdf-name"><b>${name}</b>${detail && html` <small>${detail}</small>`}</td>
    <td class="num pdf-units">${count(units_per_box)}${box_count > 1 && html`<small> × ${box_count} 箱</small>`}</td>
    <td class="num pdf-price">${money(price)}</td>
    <td class="num pdf-original">${money(original_price)}</td>
    <td class="pdf-state">${status}</td>
    <td class="pdf-bind"><button class="key dense" type="button" data-bind-item="${code}" data-bind-query="${query}" aria-label="绑定 ${code} ${name}">绑定</button></td>
  </tr>`;
}

/**
 * One article of a combo, such as "Té · 12件×2箱" for two boxes of twelve.
 */
const partOf = ({ name, units_per_box, box_count }: PdfCombo['items'][number]): string =>
  `${name} · ${units_per_box}件×${box_count}箱`;

const comboRow = (combo: PdfCombo): Markup => html`<tr>
  <td>${combo.status}</td>
  <td class="pdf-name"><b>${combo.name}</b> <small>第 ${combo.page} 页</small></td>
  <td class="pdf-parts">${combo.items.map((part) => html`<span>${partOf(part)}</span>`)}</td>
  <td class="num" data-label="采购">${money(combo.purchase_total)}</td>
  <td class="num" data-label="销售">${money(combo.sales_total)}</td>
  <td class="num" data-label="利润">${money(combo.profit)}</td>
  <td class="num" data-label="加价率">${percent(combo.markup)}</td>
  <td class="pdf-stock">PDF 没有库存</td>
</tr>`;

/**
 * The cell spans eight columns, as many as itemRow and comboRow each have; a column added to
 * either has to be counted here too.
 */
const message = (text: string): Markup => html`<tr class="pdf-message"><td colspan="8">${text}</td></tr>`;

export function showItems(items: readonly PdfItem[], { id, item_count, status }: PdfCatalog): void {
  // A ready list that has articles but none to show here has had them all bound. One that failed
  // or has an item_count of 0 never had any to offer.
  const none = status === 'ready' && item_count > 0 ? '这份价格表的商品都已绑定。' : '这份价格表没有可以绑定的商品。';
  setHtml($('#pdfItemsBody'), items.length > 0 ? html`${items.map((item) => itemRow(item, id))}` : message(none));
}

export function showCombos(combos: readonly PdfCombo[]): void {
  const rows = combos.length > 0 ? html`${combos.map(comboRow)}` : message('这份价格表没有组合优惠。');
  setHtml($('#pdfCombosBody'), rows);
}

export function sayInTables(text: string): void {
  // An empty text clears both bodies and leaves no message row behind.
  for (const body of ['#pdfItemsBody', '#pdfCombosBody']) setHtml($(body), text ? message(text) : html``);
}
