/*
 * Puts the state of a price list into words: its option text, its status line with the figures,
 * the next step and the lines that weren't understood. showStatus draws the last three from one
 * list, while sayStatus replaces the status with plain text and hides the other two. Words and
 * looks are keyed by status, so a new status doesn't compile until it has both.
 */
import type { PdfCatalog } from '../../../contract/price-lists';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { showUnreadLine } from '../../ui/look/unread';
import { count } from '../../ui/numbers/amounts';

/** What has become of a price list, and what to do next. */

const statusWords: Readonly<Record<PdfCatalog['status'], string>> = {
  parsing: '正在读取',
  ready: '已读取',
  failed: '没有读成',
};

/** "Lista diciembre 2026-12-01–2026-12-31 · 已读取" */
export const optionText = ({ name, valid_from, valid_to, status }: PdfCatalog): string =>
  `${name} ${valid_from ?? '日期未填写'}–${valid_to ?? '—'} · ${statusWords[status]}`;

const looks: Readonly<Record<PdfCatalog['status'], readonly [look: string, sign: IconName]>> = {
  parsing: ['wait', 'history'],
  ready: ['ok', 'check'],
  failed: ['bad', 'close'],
};

/**
 * The stored fraction as percent: 0.125 gives "12.50", which serves both the status text and the
 * rate field.
 */
export const ratePercent = (rate: number): string => (rate * 100).toFixed(2);

function taxText({ tax_mode, tax_rate }: PdfCatalog): string {
  // Must come first: the line below takes whatever isn't included as excluded.
  if (tax_mode === 'unknown') return '税费尚未确认';
  return tax_mode === 'included' ? '目录价已含税' : `目录价未含税，另加 ${ratePercent(tax_rate)}%`;
}

function factsOf(list: PdfCatalog): string[] {
  const pages = `${list.pages_read}/${list.page_count ?? '?'} 页`;
  const place = [list.region || '地区未填写', list.template === 'luvik-v1' ? 'Luvik 目录' : '模板未填写'];
  // Only a ready list tells its counts and taxes; the others stop at pages, region and template.
  if (list.status !== 'ready') return [pages, ...place];
  return [
    pages,
    `${count(list.item_count)} 件商品`,
    `已绑定 ${count(list.matched_count)}`,
    `未绑定 ${count(list.unbound_count)}`,
    ...place,
    taxText(list),
    `没读懂 ${count(list.unread_count)} 行`,
  ];
}

function statusLine(list: PdfCatalog): Markup {
  const [look, sign] = looks[list.status];
  return html`<span class="state ${look}">${rawHtml(icon(sign, 'small'))}${statusWords[list.status]}</span>
    ${factsOf(list).map((fact) => html`<span>${fact}</span> `)}${list.error && html`<strong>${list.error}</strong>`}`;
}

/** Empty when its prices stand in the analysis. */
function nextStep({ status, tax_mode, is_offered, matched_count, unbound_count }: PdfCatalog): string {
  // The first case that fits wins, so unknown taxes come before any advice to bind. A confirmed
  // and offered list with 0 matched asks for a first binding; with 5 matched and 2 unbound it says
  // that the rest can follow; with 5 and 0 it says nothing.
  if (status !== 'ready') return '';
  if (tax_mode === 'unknown') return '下一步：向供应商确认目录价是否含税，选好后按“确认价格口径”。';
  if (!is_offered)
    return '采购分析里现在没有这份价格表：结果只保留 7 天，也可能已换成新的。要使用它，请再按一次“确认价格口径”。';
  if (matched_count === 0) return '下一步：按商品旁边的“绑定”，选出店里的同一件商品。绑定后价格就会出现在采购分析里。';
  return unbound_count > 0 ? '已绑定的商品已经在采购分析里，其余的可以继续绑定。' : '';
}

export function showStatus(list: PdfCatalog): void {
  setHtml($('#pdfCatalogStatus'), statusLine(list));
  const next = $('#pdfNextStep');
  if (next) {
    next.textContent = nextStep(list);
    // Also brings the line back after sayStatus has hidden it.
    next.hidden = next.textContent === '';
  }
  showUnread(list);
}

export function sayStatus(text: string): void {
  const line = $('#pdfCatalogStatus');
  if (line) line.textContent = text;
  for (const id of ['#pdfNextStep', '#pdfUnread']) $(id)?.setAttribute('hidden', '');
}

export function showListUnread(error: unknown, readAgain: () => Promise<void>): void {
  // Hides the next step and the unread lines first, as they would belong to a list that isn't
  // shown.
  sayStatus('');
  showUnreadLine($('#pdfCatalogStatus'), '没有读到价格表', error, readAgain);
}

function showUnread({ unread_count, unread_lines }: PdfCatalog): void {
  const fold = $('#pdfUnread');
  if (!fold) return;
  fold.hidden = unread_count === 0;
  // The list may bring fewer lines than it counts: with 30 counted and 20 brought, a last entry
  // tells of 10 more.
  const rest = unread_count - unread_lines.length;
  setHtml(
    fold,
    html`<summary>有 ${count(unread_count)} 行没有读懂，这些商品没有导入</summary>
      <ul>${unread_lines.map(({ page, text }) => html`<li>第 ${page} 页：${text}</li>`)}${rest > 0 && html`<li>另有 ${count(rest)} 行</li>`}</ul>`,
  );
}
