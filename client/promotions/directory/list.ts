/*
 * Draws the activities of the open tab and answers presses on them. A drawing takes the rules from
 * `promotionLists`, filters and sorts them, gathers them into cards on the phone, and writes the
 * first rows; `growFrom` adds the others in portions. The view keeps the sort order and the number
 * of rows drawn, so a redrawing shows as much as before. Sorting changes only the view and draws
 * again.
 */
import type { PromotionRule } from '../../../contract/promotions';
import { html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { deviceTime } from '../../ui/dates/values';
import { blank } from '../../ui/look/blank';
import { isPhoneLayout } from '../../ui/phone-layout';
import { promotionAccess } from '../access';
import { promotionActivityKey, promotionSummaryCount } from '../kit/activities';
import { promotionLists } from '../lists';
import { keepingFocus } from '../rows/focus';
import { growFrom, rowsAtOnce } from '../rows/growing';
import { type ColumnKey, matchingRules, sortedRules } from '../rows/order';
import { type ListedActivity, ownReason, rowMarkup } from '../rows/row';
import { explain } from './action-slot';
import { reading } from './reading';
import { showVerification } from './verification';
import { activeView, type TabView } from './views';

const columns: readonly (readonly [ColumnKey, string])[] = [
  ['days', '剩余'],
  ['name', '名称'],
  ['rule', '规则'],
  ['product', '商品'],
  ['validity', '有效期'],
];

/**
 * Placeholders for a list that is still being read for the first time.
 */
const bones = Array.from(
  { length: 6 },
  () => html`<p class="promotion-bones"><i class="bone"></i><i class="bone"></i></p>`,
);

/** Draws the open tab from what is known; asks the server nothing. */
export function renderPromotionList(): void {
  const view = activeView();
  if (!view) return;
  showVerification(view);
  const rules = reading.isKnown ? listedRules(view) : [];
  // A failure takes the place of the count, though rules that were known before are still drawn
  // below it.
  const outcome = promotionAccess.failure || (reading.isKnown ? countText(rules, view) : '');
  view.status.textContent = `${reading.savedNotice}${outcome}`;
  keepingFocus(view.list, () => (rules.length ? drawTable(view, rules) : setHtml(view.list, html`${emptyList(view)}`)));
}

/** The list begins with what ends first: what was just made stands far below, where nobody would see it. */
export function showNewActivity(known: ReadonlySet<PromotionRule['id']>): void {
  // `known` holds the ids from before the saving, so the list must have been read again by now.
  // With an empty set every activity would look new, and nothing happens.
  const view = activeView();
  const made = promotionLists.rules.find(({ id }) => !known.has(id));
  if (!view || !made || known.size === 0) return;
  const place = sortedRules(listedRules(view), view.order, deviceTime().slice(0, 10)).indexOf(made);
  // The row must be drawn before it can be scrolled to: at place 45 with 40 rows drawn, `drawn`
  // becomes 46. Phone cards hold one or more rules each, so that number suffices there too. If the
  // search hides the new activity, the place is -1 and nothing is drawn anew.
  if (place >= view.drawn) {
    view.drawn = place + 1;
    renderPromotionList();
  }
  view.list.querySelector(`[data-promotion-id="${CSS.escape(String(made.id))}"]`)?.scrollIntoView({ block: 'center' });
}

/**
 * The phone asks for whole activities, because its cards show all products of one, not just those
 * that match the search.
 */
const listedRules = ({ type, query }: TabView): PromotionRule[] =>
  matchingRules(promotionLists.rules, type, query.value, { whole: isPhoneLayout() });

function countText(rules: readonly PromotionRule[], { query }: TabView): string {
  if (rules.length) return promotionSummaryCount(rules);
  return query.value.trim() ? '没有找到活动' : '当前门店没有这类活动';
}

function emptyList({ query, add }: TabView): Markup | readonly Markup[] {
  // The order matters: before anything is known, an empty list says nothing about the shop or the
  // search. After that a search without result comes before the advice to add something.
  if (!reading.isKnown) return reading.isRunning ? bones : blank('failed', '活动没有读取成功');
  if (query.value.trim()) return blank('blank', '换一个词再试试', '可以输入条码、商品名称或活动名称。');
  const explanation = add.disabled ? '店主新增活动后，会显示在这里。' : '点“新增活动”，填好件数和优惠就可以。';
  return blank('blank', '设一次，收银时自动优惠', explanation);
}

function drawTable(view: TabView, rules: readonly PromotionRule[]): void {
  const today = deviceTime().slice(0, 10);
  const sorted = sortedRules(rules, view.order, today);
  // Elsewhere each rule has a row of its own, as its only member.
  const activities = isPhoneLayout() ? wholeActivities(sorted) : sorted.map((rule) => ({ rule, members: [rule] }));
  // Worked out once for all rows, so that those added later agree with the first ones on the day
  // and on what is blocked.
  const context = { today, blocked: view.blocked.text, blockedBy: view.access.box.id };
  const rows = (from: number, to: number): Markup =>
    html`${activities.slice(from, to).map((activity) => rowMarkup(activity, context))}`;
  setHtml(
    view.list,
    html`<div class="table-card"><table>
        <thead><tr>${columns.map(([key, label]) => heading(view, key, label))}</tr></thead>
        <tbody>${rows(0, view.drawn)}</tbody>
      </table></div>
      ${activities.length > view.drawn && html`<p class="promotion-more"></p>`}`,
  );
  // Continues with the activities of this drawing. `from` is noted before `drawn` grows, so no row
  // comes twice or is left out, and the answer tells whether there is more to add. A last portion
  // may be short, since `slice` stops at the end.
  growFrom(view.list.querySelector('.promotion-more'), () => {
    const from = view.drawn;
    view.drawn += rowsAtOnce;
    view.list.querySelector('tbody')?.insertAdjacentHTML('beforeend', rows(from, view.drawn).text);
    return activities.length > view.drawn;
  });
}

/** On the phone an activity is one card with all its products, at the place of the first. */
function wholeActivities(rules: readonly PromotionRule[]): ListedActivity[] {
  const activities = new Map<unknown, PromotionRule[]>();
  for (const rule of rules) {
    // A rule without a key stands for itself: the object is its own key and never meets another.
    const key = promotionActivityKey(rule) ?? rule;
    const members = activities.get(key);
    if (members) members.push(rule);
    else activities.set(key, [rule]);
  }
  // A map keeps the order in which its keys came: A1, B1, A2 become card A with two members, then
  // card B. The `slice` hands over the first member without a check for a missing one.
  return [...activities.values()].flatMap((members) => members.slice(0, 1).map((rule) => ({ rule, members })));
}

function heading({ type, order }: TabView, key: ColumnKey, label: string): Markup | null {
  // Activities on the order total have no column for products.
  if (key === 'product' && type === 'order_total') return null;
  const isSorted = order.column === key;
  const [up, down] = isPhoneLayout() ? ['▲', '▼'] : ['↑', '↓'];
  const arrow = isSorted ? (order.isDescending ? down : up) : '↕';
  // False for a column that isn't sorted, which then gets no `aria-sort` at all.
  const direction = isSorted && (order.isDescending ? 'descending' : 'ascending');
  return html`<th class="promotion-head-${key} ${isSorted && 'sorted'}" ${direction && html`aria-sort="${direction}"`}>
    <button type="button" data-sort="${key}">${label} <span class="arrow" aria-hidden="true">${arrow}</span></button>
  </th>`;
}

function sortBy(view: TabView, column: ColumnKey): void {
  const { order } = view;
  // Another column begins ascending; pressing the same one again turns it to descending, and a
  // third time back.
  view.order = { column, isDescending: order.column === column && !order.isDescending };
  // After sorting, other rows stand at the top, so the list begins again with its first portion.
  view.drawn = rowsAtOnce;
  renderPromotionList();
}

/** The list's own buttons; they come and go with every drawing. */
function press(view: TabView, button: HTMLElement): void {
  // Buttons in the rows have no `data-sort`, find no column and go on to the rule below.
  const column = columns.find(([key]) => key === button.dataset.sort)?.[0];
  if (column) {
    sortBy(view, column);
    return;
  }
  const id = button.closest<HTMLElement>('tr')?.dataset.promotionId;
  // Ids are compared as text, since the markup holds nothing else. A button outside a row has no
  // id and matches none.
  const rule = promotionLists.rules.find((known) => String(known.id ?? '') === id);
  if (!rule) return;
  // What blocks the whole tab is told before the row's own reason.
  if (button.dataset.part === 'edit') services.openPromotionEditor(view.type, { rule });
  else explain({ text: view.blocked.text || ownReason(rule), kind: view.blocked.kind }, button);
}

/** Where the row stands, so that it is there again when the phone's page has closed. */
function notePlace(row: HTMLElement): void {
  if (isPhoneLayout()) row.dataset.previewReturnTop = String(row.getBoundingClientRect().top);
}

/**
 * Listens on the list itself, which outlives the buttons inside it. Call it once for each view:
 * bound twice, a press on a heading would sort and at once turn the order round.
 */
export function bindList(view: TabView): void {
  const buttonOf = ({ target }: Event): HTMLElement | null =>
    target instanceof Element ? target.closest<HTMLElement>('button') : null;
  view.list.addEventListener('click', (event) => {
    const button = buttonOf(event);
    if (button) press(view, button);
  });
  // A press comes before its click, so the place is noted while the list still stands as the user
  // saw it, before the editor opens.
  view.list.addEventListener('pointerdown', (event) => {
    const row = buttonOf(event)?.closest('tr');
    if (row) notePlace(row);
  });
}
