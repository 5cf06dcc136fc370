/*
 * Builds the table row of one activity out of small helpers that each return a piece of markup.
 * One rule speaks for the activity in the badge, name, period and edit button. With several
 * members, the terms move from their own cell into the product cell, next to the product they
 * belong to. A reason that blocks the whole page takes precedence over the rule's own, both on the
 * button and in the text below it. Phone and desktop share this markup, and classes mark what
 * belongs to one of them.
 */
import type { PromotionRule } from '../../../contract/promotions';
import { html, type Markup, rawHtml } from '../../core/dom';
import { describePromotionSchedule, promotionLimits } from '../../core/prices/offer-schedule';
import { icon } from '../../ui/look/icons';
import { money } from '../../ui/numbers/amounts';
import { daysBetween } from '../dates/end-dates';
import { daysLeft, endDay, startDay, unnamed } from './order';
import { mixedProducts, promotionProductLine, promotionRuleSummary, type SummaryLine } from './summary';

/** An activity in the list: a row of the table, on the phone a card. */

export interface ListedActivity {
  rule: PromotionRule;
  /** On the phone all rules of the activity, each with its product. */
  members: readonly PromotionRule[];
}

interface RowContext {
  today: string;
  /** Why nothing at all may be changed now. */
  blocked: string;
  /** Of the element that says so. */
  blockedBy: string;
}

/** Why this activity can't be changed although others can. */
export function ownReason({ editable, id, revision }: PromotionRule): string {
  // Just an explicit false locks the activity; a missing `editable` goes on to the next check.
  if (editable === false) return '这个活动由其他程序管理，只能在那里修改。';
  // Revision 0 is a valid one, hence the comparisons instead of a plain truth test.
  return id && revision !== undefined && revision !== null ? '' : '活动资料不完整，请刷新后再试。';
}

export function rowMarkup({ rule, members }: ListedActivity, context: RowContext): Markup {
  const left = daysLeft(rule, context.today);
  // null has to be caught first: it is neither above 0 nor equal to 0, so an endless activity
  // would end up marked as ended.
  const state =
    left === null || left > 0 ? '' : left === 0 ? 'preview-promotion-ending' : 'preview-promotion-ending ended';
  const isGroup = members.length > 1;
  return html`<tr class="${state}" data-promotion-id="${rule.id}" data-promotion-kind="${rule.type}">
    <td class="promotion-left">${editSlot(rule, context)}${badge(rule, context.today)}${rowReason(rule, context)}</td>
    <td class="promotion-name"><b title="${rule.name || unnamed}">${rule.name || unnamed}</b>${
      rule.type === 'order_total' && html`<small class="on-phone">全部商品一起计算</small>`
    }</td>
    <td class="promotion-terms">${!isGroup && terms(rule)}</td>
    ${rule.type !== 'order_total' && html`<td class="promotion-product">${isGroup ? memberList(members) : product(rule)}</td>`}
    ${period(rule)}
  </tr>`;
}

/**
 * The order of the checks decides what is said. On 5 March, an activity from the 7th to the 9th
 * reads '2 天后开始', not '剩 4 天', because the start is checked before the days left. A missing start
 * gives NaN, which isn't above 0, so it passes on to the checks of the end.
 */
function badge(rule: PromotionRule, today: string): Markup {
  const left = daysLeft(rule, today);
  const toCome = daysBetween(today, startDay(rule));
  const tag = (state: string, text: string): Markup =>
    html`<span class="promotion-badge state ${state}">${text}</span>`;
  if (left !== null && left < 0) return tag('plain', '已结束');
  if (toCome > 0) return tag('plain', `${toCome} 天后开始`);
  if (left === null) return html`<span class="promotion-badge">—</span>`;
  return left === 0 ? tag('wait', '今天结束') : tag('ok', `剩 ${left} 天`);
}

/**
 * `editSlot` refers to this id and `rowReason` puts it on the paragraph; both must build it the
 * same way, or the button's description points nowhere.
 */
const reasonId = ({ id }: PromotionRule, { blockedBy }: RowContext): string => `${blockedBy}-${id}`;

/**
 * A disabled button takes no clicks, so a reason also brings a second button that stays usable and
 * carries that reason as its title.
 */
function editSlot(rule: PromotionRule, context: RowContext): Markup {
  const { blocked, blockedBy } = context;
  const reason = blocked || ownReason(rule);
  const label = `修改${rule.name || unnamed}`;
  // A page-wide reason stands in one element outside the row; otherwise the description is the
  // paragraph within this row.
  const describedBy = blocked ? blockedBy : reasonId(rule, context);
  return html`<span class="promotion-action" data-action="edit"><button
      class="key dense" type="button" data-part="edit" title="${reason || label}" aria-label="${label}"
      ${reason && html`disabled aria-describedby="${describedBy}"`}
    >${rawHtml(icon('pen', 'small'))}<span>修改</span></button>${
      reason &&
      html`<button type="button" data-part="why" title="${reason}" aria-label="为什么现在不能修改${rule.name || unnamed}"></button>`
    }</span>`;
}

function rowReason(rule: PromotionRule, context: RowContext): Markup | '' {
  // Left empty while the whole page is blocked, so the page's reason isn't repeated in each row.
  const reason = context.blocked ? '' : ownReason(rule);
  return reason && html`<p class="promotion-reason" id="${reasonId(rule, context)}">${reason}</p>`;
}

/**
 * The companion product is shown here on the desktop and by `product` on the phone; a change to
 * one usually needs the same in the other.
 */
function terms(rule: PromotionRule): Markup {
  return html`${rule.related_barcode && html`<div class="on-desktop">${companion(rule)}</div>`}
    <ul class="promotion-offers">${promotionRuleSummary(rule).map(termLine)}</ul>`;
}

function termLine({ text, price }: SummaryLine): Markup {
  if (!price) return html`<li>${text}</li>`;
  // Compared with null, so an amount of 0 is still written as a price.
  const amount = price.amount === null ? '原价未知' : money(price.amount);
  return html`<li>${text}<span class="promotion-price"><small>${price.caption}</small><b>${amount}</b></span></li>`;
}

const ownProduct = ({ product_name: name, specification, unit, barcode }: PromotionRule): Markup =>
  promotionProductLine({ name, specification, unit, barcode });

function companion({ related_name, related_specification, related_unit, related_barcode }: PromotionRule): Markup {
  return promotionProductLine({
    name: related_name,
    specification: related_specification,
    unit: related_unit,
    barcode: related_barcode,
  });
}

function product(rule: PromotionRule): Markup {
  // A rule with a product list has several products counting together, so the fields for a single
  // product are passed over.
  if (rule.products) return mixedProducts(rule);
  const pair =
    rule.related_barcode && html`<div class="on-phone promotion-companion"><small>搭配</small>${companion(rule)}</div>`;
  return html`${ownProduct(rule)}${pair}`;
}

/**
 * Each item carries the id of its own rule, while the row around it carries the id of the rule
 * that represents the activity. The same id can therefore occur on both.
 */
function memberList(members: readonly PromotionRule[]): Markup {
  const items = members.map((rule) => html`<li data-promotion-id="${rule.id}">${product(rule)}${terms(rule)}</li>`);
  return html`<ul class="promotion-members">${items}</ul>`;
}

function period(rule: PromotionRule): Markup {
  const limits = promotionLimits(rule);
  // The full schedule goes into the tooltip alone; the cell shows the shorter `limits`. An empty
  // schedule is treated like a missing one.
  const schedule = rule.schedule?.length ? describePromotionSchedule(rule.schedule) : '';
  return html`<td class="promotion-period" title="${schedule}">
    <span>开始　${startDay(rule) || '不限'}</span><span>结束　${endDay(rule) || '不限'}</span>${
      limits && html`<b>${limits}</b>`
    }</td>`;
}
