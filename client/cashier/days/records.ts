/*
 * Fills the places that the cashier cards leave for the day's records. loadDayRecords reads the
 * day for all cashiers at once and keeps it in `read` with its shop; showDayRecords then draws
 * from that, from the line the phone has kept, or else a given text. Whoever draws the cards anew
 * has to call showDayRecords again, as the places start empty. After a successful read the lines
 * go to keepDay, so that the phone has them later.
 */
import type { ShiftRecord } from '../../../contract/cashier';
import type { Cents, Instant } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { buenosAiresTime, shopToday, shortDayAndTime } from '../../ui/dates/buenos-aires-time';
import { everyMidnight, shopCalendar } from '../../ui/dates/midnight';
import { icon } from '../../ui/look/icons';
import { money } from '../../ui/numbers/amounts';
import { cashDifference } from '../../ui/numbers/cash-difference';
import { shownShop } from '../requests';
import { keepDay, savedDayLine } from './copies';
import { type Day, dayOf, deletionsText, differencesOf, readDay } from './day';

/** What each cashier did on the chosen day, on the cards. For whoever wasn't there. */

let read: { day: Day; shop: string } | null = null;
/**
 * Each load takes its own number, so the reply for a day chosen earlier can't overwrite a later
 * choice.
 */
let reading = 0;
const dayField = (): HTMLInputElement | null => $<HTMLInputElement>('#cashierRecordDay');

/** What stands in the field because nobody has chosen a day. */
let proposed = '';

/** Today, until another is chosen: also when the page has stood open since yesterday. */
function chosenDay(): string {
  const field = dayField();
  const today = shopToday();
  if (!field) return today;
  // If the 5th was proposed and the page is still open on the 6th, the field moves to the 6th. A
  // 3rd that somebody chose stays, and an emptied field goes back to today.
  if (!field.value || (field.value === proposed && proposed !== today)) {
    proposed = today;
    field.value = today;
  }
  return field.value;
}

/** The cards stand already; each gets its own part. */
export async function loadDayRecords(cashiers: Parameters<typeof keepDay>[0]): Promise<void> {
  reading += 1;
  // Fails after a newer load or a change of shop; isSameWay below watches the scope of the
  // requests instead.
  const isCurrent = holdCurrent(() => reading, shownShop);
  const isSameWay = holdCurrent(services.teamPanelScope);
  const date = chosenDay();
  // Cleared before drawing, so the cards don't show the former day under the new date.
  read = null;
  showDayRecords();
  try {
    const day = await readDay(date);
    if (!isCurrent()) return;
    read = { day, shop: shownShop() };
    showDayRecords();
    // Not awaited, because the cards are complete without it. keepDay gets isCurrent and stops
    // between cashiers once this read is outdated.
    keepDay(cashiers, date, day, isCurrent).catch(() => {
      // The phone has the lines of its last copy.
    });
  } catch (error) {
    if (!isCurrent()) return;
    // The scope changed while the request was out, so its failure says nothing about the present
    // one, and the day is asked for again.
    if (!isSameWay()) return loadDayRecords(cashiers);
    showDayRecords(failed(errorMessage(error)));
  }
}

const waiting = html`<p class="cashier-day-line">正在读取当天记录…</p>`;
const failed = (reason: string): Markup =>
  html`<p class="cashier-day-line">${reason}<button class="key" type="button" data-read-records>重新读取</button></p>`;

/** Where nothing is known of the day, not even by the phone, stands `otherwise`. */
export function showDayRecords(otherwise = waiting): void {
  // Records of another shop count as none, even before a new read has cleared them.
  const day = read?.shop === shownShop() ? read.day : null;
  for (const place of document.querySelectorAll<HTMLElement>('[data-cashier-day]')) {
    const cashier = Number(place.dataset.cashierDay);
    setHtml(place, day ? recordsOf(day, cashier) : (savedRecords(cashier) ?? otherwise));
  }
}

function savedRecords(cashier: number): Markup | null {
  // Looks up the day in the field, not simply today, so a kept line never stands under a wrong
  // date.
  const line = savedDayLine(cashier, chosenDay());
  return line === null ? null : html`<p class="cashier-day-line">${line}（备份）</p>`;
}

function recordsOf(day: Day, cashier: number): Markup {
  const { gist, shifts, deletions } = dayOf(day, cashier);
  // Without shifts or deletions there is nothing to unfold, so a plain line will do.
  if (shifts.length + deletions.length === 0) return html`<p class="cashier-day-line"><span>${gist}</span></p>`;
  // Differences of 0, -500 and 200 cents show as -500 and 200 in the summary; 0 and 0 show as a
  // single 0.
  return html`<details>
    <summary class="cashier-day-line"><span>${gist}</span>${differencesOf(shifts).map(differenceOf)}
      ${deletions.length > 0 && html`<span>${deletionsText(deletions)}</span>`}${rawHtml(icon('down', 'small'))}</summary>
    <ul>${shifts.map(shiftRow)}${deletions.map(deletionRow)}</ul>
  </details>`;
}

function differenceOf(cents: Cents): Markup {
  // 0 gives 'ok', -500 gives 'bad' and 500 gives 'wait': money missing is marked more strongly
  // than money over.
  const [state, mark] = cents === 0 ? (['ok', 'check'] as const) : ([cents < 0 ? 'bad' : 'wait', 'warn'] as const);
  return html`<span class="state ${state}">${rawHtml(icon(mark, 'small'))}${cashDifference(cents)}</span>`;
}

/**
 * Relies on the hours starting at index 11 of the text, after a date of ten characters and a
 * separator.
 */
const timeOf = (at: Instant): string => buenosAiresTime(new Date(at)).slice(11, 16);

/** With its day: a shift may have begun on another. */
export const dayAndTimeOf = (at: Instant): string => shortDayAndTime(new Date(at));

/**
 * A difference of null draws nothing, while 0 is drawn as correct; a plain test for truth would
 * lose the 0.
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
  // An empty name falls through as well: with the code 779 and a quantity of 2 the line reads "779
  // × 2".
  const products = items.map(
    ({ name, product_code, quantity }) => `${name || product_code || '无条码商品'} × ${quantity}`,
  );
  return html`<li>
    <div><b>${kind === 'order' ? '删除整单' : '删除'}：${products.join('，')}</b>
      <small>${timeOf(occurred_at)}，${device_name}</small></div>
    <span>${money(total_cents / 100)}</span>
  </li>`;
}

export function bindDayRecords(readAgain: () => void): void {
  dayField()?.addEventListener('change', readAgain);
  everyMidnight(() => {
    if ($('#cashierList')?.checkVisibility()) readAgain();
  }, shopCalendar);
  // Listens on the list itself, because the retry buttons come and go with each drawing.
  $('#cashierList')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-read-records]')) readAgain();
  });
}
