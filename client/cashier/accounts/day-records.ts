/*
 * Draws one day's takings, shifts and deletions into the places marked data-cashier-day.
 * loadDayRecords asks for the three lists together and keeps them in `day`; showDayRecords draws
 * from there, so the cards can be drawn again without a new request. While `day` is null the
 * places show a waiting line, or a failure with a key to read again. bindDayRecords looks its
 * elements up when it is called, so the markup has to stand by then.
 */
import {
  type CashierDeletions,
  type CashierSales,
  cashierPaths,
  type ShiftRecord,
  type ShiftRecords,
} from '../../../contract/cashier';
import type { Cents, Instant } from '../../../contract/values';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { icon } from '../../ui/look/icons';
import { money } from '../../ui/numbers/amounts';
import { read } from './requests';

/** What each cashier did on one day: sold, counted at the end of a shift, took out of orders. For whoever wasn't there. */

interface Day {
  sales: CashierSales['items'];
  shifts: ShiftRecords['items'];
  deletions: CashierDeletions['items'];
}

/**
 * Null means not read yet. A day on which nothing happened is three empty lists instead.
 */
let day: Day | null = null;
/**
 * Goes up with each call of loadDayRecords, so an answer can tell whether a later reading has
 * begun.
 */
let reading = 0;
const dayField = (): HTMLInputElement | null => $<HTMLInputElement>('#cashierRecordDay');
/**
 * The text starts with the date as year-month-day, which is also the form a date field takes.
 */
const today = (): string => buenosAiresTime().slice(0, 10);

/** The cards stand already; each gets its own part. */
export async function loadDayRecords(): Promise<void> {
  reading += 1;
  // Taken before the first wait: they are compared with what holds when the answers arrive.
  const [own, scope, field] = [reading, services.teamPanelScope(), dayField()];
  // Only an empty field gets today's date; a day that was picked stays through later readings.
  if (field && !field.value) field.value = today();
  // Forgotten before the drawing below, or the old day's figures would stand under the new date
  // until the answers come.
  day = null;
  showDayRecords();
  const ofDay = `?day=${encodeURIComponent(field?.value ?? '')}`;
  const isCurrent = (): boolean => own === reading && scope === services.teamPanelScope();
  try {
    // One failed request fails all three, so no card shows sales without the shifts and deletions
    // that belong to them.
    const [sales, shifts, deletions] = await Promise.all([
      read<CashierSales>(cashierPaths.sales + ofDay),
      read<ShiftRecords>(cashierPaths.shiftRecords + ofDay),
      read<CashierDeletions>(cashierPaths.deletions + ofDay),
    ]);
    if (!isCurrent()) return;
    day = { sales: sales.items, shifts: shifts.items, deletions: deletions.items };
    showDayRecords();
  } catch (error) {
    // `day` is still null after a failed request, which is why the message gets drawn. A failure
    // of an outdated reading is dropped, as its answer would be.
    if (isCurrent()) showDayRecords(errorMessage(error));
  }
}

export function showDayRecords(failure = ''): void {
  for (const place of document.querySelectorAll<HTMLElement>('[data-cashier-day]')) {
    setHtml(place, day ? recordsOf(day, Number(place.dataset.cashierDay)) : waiting(failure));
  }
}

const waiting = (failure: string): Markup =>
  failure
    ? html`<p class="cashier-day-line">${failure}<button class="key" type="button" data-read-records>重新读取</button></p>`
    : html`<p class="cashier-day-line">正在读取当天记录…</p>`;

function recordsOf({ sales, shifts, deletions }: Day, cashier: number): Markup {
  // Undefined for a cashier without an entry, which is told in words and not as a zero amount.
  const sold = sales.find(({ cashier_id }) => cashier_id === cashier);
  const ownShifts = shifts.filter(({ cashier_id }) => cashier_id === cashier);
  const ownDeletions = deletions.filter(({ cashier_id }) => cashier_id === cashier);
  const gist = html`<span>${sold ? `${sold.receipt_count} 笔，共 ${money(sold.sales_cents / 100)}` : '没有收款'}</span>`;
  if (ownShifts.length + ownDeletions.length === 0) return html`<p class="cashier-day-line">${gist}</p>`;
  return html`<details>
    <summary class="cashier-day-line">${gist}${differencesOf(ownShifts)}
      ${ownDeletions.length > 0 && html`<span>删除 ${ownDeletions.length} 次</span>`}${rawHtml(icon('down', 'small'))}</summary>
    <ul>${ownShifts.map(shiftRow)}${ownDeletions.map(deletionRow)}</ul>
  </details>`;
}

/** Of all shifts that were counted: what is missing in one isn't made good by another. */
function differencesOf(shifts: readonly ShiftRecord[]): Markup | false {
  // An uncounted shift has null and drops out, while 0 stays, as ?? replaces only null and
  // undefined. From null, 0 and -500 come 0 and -500, and only -500 is then shown.
  const counted = shifts.flatMap(({ difference_cents }) => difference_cents ?? []);
  const wrong = counted.filter((cents) => cents !== 0);
  if (wrong.length > 0) return html`${wrong.map(differenceOf)}`;
  // False when nothing was counted: a shift that is still open mustn't read as matching cash.
  return counted.length > 0 && differenceOf(0);
}

/**
 * The sign picks the words and the amount goes without it: -1250 is told as 12.50 too little, 1250
 * as 12.50 too much.
 */
function differenceOf(cents: Cents): Markup {
  if (cents === 0) return html`<span class="state ok">${rawHtml(icon('check', 'small'))}现金相符</span>`;
  const amount = money(Math.abs(cents) / 100);
  return cents < 0
    ? html`<span class="state bad">${rawHtml(icon('warn', 'small'))}少了 ${amount}</span>`
    : html`<span class="state wait">${rawHtml(icon('warn', 'small'))}多了 ${amount}</span>`;
}

const timeOf = (at: Instant): string => buenosAiresTime(new Date(at)).slice(11, 16);

/** With its day: a shift may have begun on another. */
export const dayAndTimeOf = (at: Instant): string => {
  // 2026-03-02T01:00:00Z is still the evening before in Buenos Aires, so it gives 01/03 22:00.
  const [, month, date] = buenosAiresTime(new Date(at)).slice(0, 10).split('-');
  return `${date}/${month} ${timeOf(at)}`;
};

/**
 * The difference is compared with null and not merely tested for truth, since 0 is a result too
 * and has its own mark.
 */
function shiftRow(shift: ShiftRecord): Markup {
  const { device_name, register_code, opened_at, closed_at, receipt_count, sales_cents, notes, difference_cents } =
    shift;
  const until = closed_at ? `${dayAndTimeOf(closed_at)} 交班` : '还没有交班';
  return html`<li>
    <div><b>${dayAndTimeOf(opened_at)} 开班，${until}</b>
      <small>${device_name}，${register_code} 号台，${receipt_count} 笔，共 ${money(sales_cents / 100)}</small>
      ${notes && html`<small>备注：${notes}</small>`}</div>
    ${difference_cents !== null && differenceOf(difference_cents)}
  </li>`;
}

function deletionRow({ kind, occurred_at, device_name, items, total_cents }: Day['deletions'][number]): Markup {
  // An empty name falls through to the code, and an empty code to the fixed words, because ||
  // passes over empty strings as well.
  const products = items.map(
    ({ name, product_code, quantity }) => `${name || product_code || '无条码商品'} × ${quantity}`,
  );
  return html`<li>
    <div><b>${kind === 'order' ? '删除整单' : '删除'}：${products.join('，')}</b>
      <small>${timeOf(occurred_at)}，${device_name}</small></div>
    <span>${money(total_cents / 100)}</span>
  </li>`;
}

export function bindDayRecords(): void {
  dayField()?.addEventListener('change', () => void loadDayRecords());
  // Listens on the list and not on the key, which is drawn with the records and replaced at each
  // drawing.
  $('#cashierList')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-read-records]')) void loadDayRecords();
  });
}
