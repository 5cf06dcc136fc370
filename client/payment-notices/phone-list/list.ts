/*
 * Draws the days from activityDays as markup, a section for each day and a button for each
 * movement. renderActivity leads through dayHtml and rowHtml and hands back the finished text, not
 * elements. A row carries the movement's id and shop in data attributes, and no handler is
 * attached here.
 */
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { moneyPicture } from '../totals/pictograms';
import { type ActivityDay, type ActivityOptions, activityDays } from './days';
import type { ActivityItem } from './items';

function titleHtml({ title, status, abnormal }: ActivityItem): Markup {
  const look = abnormal ? 'is-negative' : 'is-pending';
  // An approved payment without a refund has an empty status, so no chip is made for it.
  const chip = status && html`<span class="mp-activity-status mp-activity-title-status ${look}">${status}</span>`;
  return html`<span class="mp-activity-title-line"><span class="mp-activity-title">${title}</span>${chip}</span>`;
}

function rowHtml(item: ActivityItem): Markup {
  const { id, merchant, title, description, kind, activityIcon, settlementIcon, method, avatar, amount } = item;
  const { status, failed, abnormal, uncertain, time, timestamp } = item;
  // A rejected payment gets is-rejected and is-abnormal together.
  const state = `${failed ? ' is-rejected' : ''}${abnormal ? ' is-abnormal' : uncertain ? ' is-uncertain' : ''}`;
  // As the aria-label it stands in for the button's contents. Empty parts are dropped first, or
  // two commas would follow each other.
  const spoken = [title, description, amount.label, time, status, '查看交易详情'].filter(Boolean).join('，');
  const picture =
    avatar &&
    html`<img data-mp-activity-avatar src="${avatar}" alt="" loading="lazy" decoding="async" referrerpolicy="no-referrer">`;
  const done = description && html`<span class="mp-activity-description">${description}</span>`;
  // The picture comes after the drawing in the same span, so that the drawing is still there once
  // a broken picture is taken away.
  return html`<li><button class="mp-activity-row${state}" type="button" data-mp-id="${id}" data-mp-detail="${id}" data-mp-merchant="${merchant}" aria-label="${spoken}"><span class="mp-activity-avatar">${moneyPicture(activityIcon, kind)}${picture}</span><span class="mp-activity-copy">${titleHtml(item)}${done}<span class="mp-activity-method">${moneyPicture(settlementIcon, 'card')}${method}</span></span><span class="mp-activity-side"><span class="mp-activity-amount ${amount.tone}">${amount.label}</span><time datetime="${timestamp}">${time}</time></span></button></li>`;
}

const dayHtml = ({ label, items }: ActivityDay): Markup =>
  html`<section class="mp-activity-day"><h4 class="mp-activity-date">${label}</h4><ul class="mp-activity-items">${items.map(rowHtml)}</ul></section>`;

export function renderActivity(records: readonly MPPaymentRecord[], options?: ActivityOptions): string {
  const days = activityDays(records, options);
  const content = days.length > 0 ? days.map(dayHtml) : html`<p class="mp-activity-empty">所选范围暂无收支记录</p>`;
  // An empty range gets this frame as well: the amount fitting looks for mp-activity-list when it
  // marks the grid.
  return html`<div class="mp-mobile-list mp-activity-list">${content}</div>`.text;
}
