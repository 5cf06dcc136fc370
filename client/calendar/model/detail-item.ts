/*
 * Draws the text of one holiday for the detail dialog: an optional heading, the narrative in
 * paragraphs, and for national holidays a list of goods to stock. The narrative is cut at its
 * empty lines, so whoever writes those texts decides on the paragraphs. In the compact form the
 * stocking tip is left out.
 */
import type { HolidayRecord, SupermarketTip } from '../../../contract/calendar';
import { html, type Markup } from '../../core/dom';
import { isChinese } from './kinds';
import { detailNarrative } from './texts';

/** One holiday of a day; it needs a heading of its own where the day has several. */
export function holidayDetailItem(record: HolidayRecord, isCompact: boolean, isOneOfSeveral: boolean): Markup {
  // An empty narrative splits into one empty string; the filter drops it, so no empty paragraph is
  // drawn.
  const paragraphs = detailNarrative(record, isCompact).split('\n\n').filter(Boolean);
  return html`<article class="holiday-detail-item">
      ${isOneOfSeveral && heading(record)}
      ${paragraphs.map((paragraph) => html`<p>${paragraph}</p>`)}
      ${!isCompact && record.is_national_holiday && stockingTip(record.supermarket_tip)}
    </article>`;
}

function heading(record: HolidayRecord): Markup {
  const spanish = !isChinese(record) && record.spanish_name;
  return html`<h3>
      ${record.chinese_name}
      ${record.anniversary_label && html`<span class="holiday-anniversary">${record.anniversary_label}</span>`}
      ${spanish && html`<small class="holiday-detail-spanish" lang="es">${spanish}</small>`}
    </h3>`;
}

/** What to have in the shop before the day. */
function stockingTip({ goods, note, footnote }: SupermarketTip = { goods: [] }): Markup | false {
  // A record without a tip gets the default with no goods, and the whole section is dropped, notes
  // included.
  const wanted = goods.filter(Boolean);
  if (wanted.length === 0) return false;
  return html`<section class="holiday-supermarket-tip">
      <h4><span class="calendar-mark" aria-hidden="true">购</span>超市节前备货提醒</h4>
      <p>${wanted.join('、')}</p>
      ${[note, footnote].filter(Boolean).map((line) => html`<p class="note">${line}</p>`)}
    </section>`;
}
