/*
 * Turns one filing into the markup of a card, for whoever looks a product up or for the filing's
 * author. The author's mode adds the state, the time of filing, the reason for waiting and a
 * delete key, whose data attribute carries the id that the list's click listener reads. Country
 * names come from the configuration kept in the page's shared state, so they depend on its having
 * been loaded before the card is drawn.
 */
import type { ProductRiskReport } from '../../../contract/product-risk';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { riskPage } from './page';
import { reviewReason } from './review';

const states = {
  published: { text: '已发布', look: 'ok' },
  pending_review: { text: '待审核', look: 'wait' },
  author_deleted: { text: '已删除', look: 'plain' },
  moderator_deleted: { text: '管理已下架', look: 'bad' },
} as const;

function stateTag(status: string): Markup {
  // A status that the table lacks is shown by its own word in the plain look, so a new one from
  // the server still gets a tag.
  const { text, look } = Object.entries(states).find(([name]) => name === status)?.[1] ?? {
    text: status,
    look: 'plain',
  };
  return html`<span class="state ${look} ${status}">${text}</span>`;
}

const localTime = new Intl.DateTimeFormat('zh-CN', {
  timeZone: 'America/Argentina/Buenos_Aires',
  dateStyle: 'medium',
  timeStyle: 'short',
  hourCycle: 'h23',
});

function timeText(instant: unknown): string {
  // A missing or unreadable time gives a dash, since formatting NaN would throw.
  // 2026-12-31T12:00:00Z reads as 09:00, three hours earlier.
  const time = typeof instant === 'string' ? Date.parse(instant) : Number.NaN;
  return Number.isNaN(time) ? '—' : localTime.format(time);
}

const countryName = (country: string): string =>
  riskPage.config?.country_options.find(({ value }) => value === country)?.label ?? country;

/** A filing as everybody finds it, or as its author sees it. */
export function reportCard(report: ProductRiskReport, mode: 'lookup' | 'mine'): Markup {
  const { id, barcode, product_name, color, country, issue_tags, note, status, created_at } = report;
  const isMine = mode === 'mine';
  const isDeleted = status === 'author_deleted' || status === 'moderator_deleted';
  // A fact whose value is null or empty loses its whole row below, name included.
  const facts: [name: string, value: string | Markup | null][] = [
    [
      '包装颜色',
      html`<span class="risk-color ${color === 'blue' && 'blue'}">${color === 'pink' ? '粉色' : '蓝色'}</span>`,
    ],
    ['国家', country && countryName(country)],
    ['开始时间', report.transaction_start_date],
    ['结束日期', report.transaction_end_date],
    ['提交时间', isMine ? timeText(created_at) : null],
  ];
  return html`<article class="product-risk-report-card" data-risk-report-id="${id}">
    <header><div><small>${barcode}</small><h3>${product_name}</h3></div>${isMine && stateTag(status)}</header>
    ${isMine && status === 'pending_review' && html`<p class="note">${reviewReason(report, () => false)}</p>`}
    <ul class="risk-issues">${
      issue_tags.length > 0
        ? issue_tags.map((issue) => html`<li>${issue}</li>`)
        : html`<li class="none">没有选择不良问题</li>`
    }</ul>
    <dl>${facts.map(([name, value]) => value && html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>
    ${note && html`<p>${note}</p>`}
    ${isMine && !isDeleted && html`<button class="key" type="button" data-risk-delete="${id}">${rawHtml(icon('trash', 'small'))}删除</button>`}
  </article>`;
}
