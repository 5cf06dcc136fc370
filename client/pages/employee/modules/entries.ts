import { weekdayNames } from '../../../calendar/days';
import { html, type Markup } from '../../../core/dom';
import { isRecord } from '../../../core/json-record';
import { displayInquiryUpdateDate } from '../../../ui/dates/shown-date';
import { blank } from '../../../ui/look/blank';
import { money } from '../../../ui/numbers/amounts';

/** Records of other pages as lines that can be read here: what each is called, and what tells it from the next. */

const mostEntries = 100;
const names = ['display_name', 'name', 'title', 'receipt_no', 'code', 'id'];

const text = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';

const nameOf = (entry: Record<string, unknown>): string =>
  names.map((name) => text(entry[name])).find((name) => name !== '') ?? '记录';

const timeText = (value: unknown): string => (text(value) ? displayInquiryUpdateDate(value) : '');
const moneyText = (value: unknown): string => (typeof value === 'number' ? money(value) : '');

/** When something has to be done. */
const monthlyText = (day: unknown): string => text(day) && `每月 ${text(day)} 号`;
const weeklyText = (weekday: unknown): string => text(weekday) && `每周${weekdayNames[Number(weekday) % 7] ?? ''}`;
const dateText = (date: unknown, { recurrence_type }: Record<string, unknown>): string => {
  const [year, month, day] = text(date).split('-');
  if (!day) return '';
  return recurrence_type === 'yearly' ? `每年 ${Number(month)} 月 ${Number(day)} 日` : `${year}/${month}/${day}`;
};

/** In the order in which they are read. */
const facts: readonly [name: string, write: (value: unknown, entry: Record<string, unknown>) => string][] = [
  ['sold_at', timeText],
  ['started_at', timeText],
  ['supplier', text],
  ['branch', text],
  ['operator_name', text],
  ['sale_amount', moneyText],
  ['monthly_day', monthlyText],
  ['weekday', weeklyText],
  ['task_date', dateText],
];

function line(value: unknown): Markup {
  const entry = isRecord(value) ? value : {};
  const name = nameOf(entry);
  const told = facts.map(([field, write]) => write(entry[field], entry)).filter((fact) => fact !== '' && fact !== name);
  return html`<li><b>${name}</b>${told.length > 0 && html`<small>${told.join(' · ')}</small>`}</li>`;
}

/** What a reply lists; null when it is no list. */
export function entriesOf(reply: unknown): readonly unknown[] | null {
  if (Array.isArray(reply)) return reply;
  const { items, runs } = isRecord(reply) ? reply : {};
  return [items, runs].find(Array.isArray) ?? null;
}

export const entryList = (entries: readonly unknown[]): Markup =>
  entries.length > 0
    ? html`<ul class="staff-entries">${entries.slice(0, mostEntries).map(line)}</ul>`
    : blank('blank', '当前没有记录。');

/** The dollar in the two words that people ask for. */
function quote(reply: unknown): Markup | false {
  const { compra, venta } = isRecord(reply) ? reply : {};
  if (typeof compra !== 'number' || typeof venta !== 'number') return false;
  return html`<dl class="staff-quote">
    <div><dt>卖出 1 美元得到</dt><dd>${money(compra)}</dd></div>
    <div><dt>买入 1 美元要付</dt><dd>${money(venta)}</dd></div>
  </dl>`;
}

const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(text).filter((one) => one !== '') : []);

/** Which goods are warned of. What has been filed is found by its number, in the owner's page. */
function warningRules(reply: unknown): Markup | false {
  const { warning, issue_options } = isRecord(reply) ? reply : {};
  const issues = texts(issue_options);
  if (!text(warning) || issues.length === 0) return false;
  return html`<p>商品有下面的问题，请把它放到一边，连同包装上的条码告诉店主。店主可以查询别的店有没有遇到，也可以匿名提醒大家。</p>
    <ul class="staff-entries">${issues.map((issue) => html`<li><b>${issue}</b></li>`)}</ul>
    <p class="note">${text(warning)}</p>`;
}

/** What is no list stands there as it came, below what can be said of it in words. */
export function record(reply: unknown): Markup {
  const whole = html`<pre>${JSON.stringify(reply, null, 2)}</pre>`;
  const words = quote(reply) || warningRules(reply);
  return words ? html`${words}<details><summary>全部数据</summary>${whole}</details>` : whole;
}
