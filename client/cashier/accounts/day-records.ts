import {
  type CashierDeletionEvent,
  type CashierDeletions,
  cashierPaths,
  type ShiftRecord,
  type ShiftRecords,
} from '../../../contract/cashier';
import type { Cents, Instant } from '../../../contract/values';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { blank } from '../../ui/look/blank';
import { money } from '../../ui/numbers/amounts';
import { read } from './requests';

/** What was counted at the end of each shift, and what was taken out of orders: for whoever wasn't there. */

let reading = 0;
const card = (): HTMLDetailsElement | null => $<HTMLDetailsElement>('#cashierDayRecords');
const dayField = (): HTMLInputElement | null => $<HTMLInputElement>('#cashierRecordDay');

async function load(): Promise<void> {
  reading += 1;
  const [own, scope, field] = [reading, services.teamPanelScope(), dayField()];
  if (field && !field.value) field.value = buenosAiresTime().slice(0, 10);
  const show = (content: Markup): void => {
    if (own === reading && scope === services.teamPanelScope()) setHtml($('#cashierRecords'), content);
  };
  show(html`<p class="note">正在读取记录…</p>`);
  const ofDay = `?day=${encodeURIComponent(field?.value ?? '')}`;
  try {
    const [shifts, deletions] = await Promise.all([
      read<ShiftRecords>(cashierPaths.shiftRecords + ofDay),
      read<CashierDeletions>(cashierPaths.deletions + ofDay),
    ]);
    show(html`${part('交班', shifts.items.map(shiftRow))}${part('删除的商品', deletions.items.map(deletionRow))}`);
  } catch (error) {
    const retry = html`<button class="key" type="button" data-read-records>重新读取</button>`;
    show(blank('failed', '记录没有读取成功', errorMessage(error), retry));
  }
}

const part = (title: string, rows: Markup[]): Markup => html`<h4>${title}</h4>
  ${rows.length ? html`<ul class="cashier-rows">${rows}</ul>` : html`<p class="note">这一天没有记录。</p>`}`;

const timeOf = (at: Instant): string => buenosAiresTime(new Date(at)).slice(11, 16);

/** With its day: a shift may have begun on another. */
const dayAndTimeOf = (at: Instant): string => {
  const [, month, day] = buenosAiresTime(new Date(at)).slice(0, 10).split('-');
  return `${day}/${month} ${timeOf(at)}`;
};

function shiftRow(shift: ShiftRecord): Markup {
  const { cashier_name, device_name, register_code, opened_at, closed_at, receipt_count, sales_cents, notes } = shift;
  const until = closed_at ? dayAndTimeOf(closed_at) : '现在';
  return html`<li>
    <div><b>${cashier_name || '已删除的收银员'}</b>
      <small>${device_name}，${register_code} 号台，${dayAndTimeOf(opened_at)} 至 ${until}</small>
      <small>${receipt_count} 笔，共 ${money(sales_cents / 100)}</small>${notes && html`<small>备注：${notes}</small>`}</div>
    ${differenceOf(shift.difference_cents)}
  </li>`;
}

function differenceOf(cents: Cents | null): Markup {
  if (cents === null) return html`<span class="state plain">还没有交班</span>`;
  if (cents === 0) return html`<span class="state ok">现金相符</span>`;
  const amount = money(Math.abs(cents) / 100);
  return cents < 0
    ? html`<span class="state bad">少了 ${amount}</span>`
    : html`<span class="state wait">多了 ${amount}</span>`;
}

type Deletion = CashierDeletionEvent & { cashier_name: string; device_name: string };

function deletionRow({ kind, occurred_at, cashier_name, device_name, items, total_cents }: Deletion): Markup {
  const products = items.map(
    ({ name, product_code, quantity }) => `${name || product_code || '无条码商品'} × ${quantity}`,
  );
  return html`<li>
    <div><b>${kind === 'order' ? '整单删除：' : ''}${products.join('，')}</b>
      <small>${timeOf(occurred_at)}，${cashier_name || '没有登录的收银员'}，${device_name}</small></div>
    <span>${money(total_cents / 100)}</span>
  </li>`;
}

/** Reads them if they are on screen. */
export function refreshDayRecords(): void {
  if (card()?.open) void load();
}

export function bindDayRecords(): void {
  card()?.addEventListener('toggle', refreshDayRecords);
  card()?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-read-records]')) void load();
  });
  dayField()?.addEventListener('change', () => void load());
}
