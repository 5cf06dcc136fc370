/*
 * Builds the stat cards of a report from tuples, with the icons left out on request and long
 * values given a class of their own.
 */
import { html, type Markup } from '../../core/dom';

export type StatCard = readonly [icon: string, label: string, value: string, unit: string];

const countUnits = new Set(['张', '件', '行', '个']);
const longFrom = 12;

function figure(value: string, unit: string): Markup {
  // Spaces don't count towards the length: "$ 1.234.567,89" comes to 13 and is long, "$
  // 123.456,78" comes to 11 and is not.
  const length = value.replace(/\s/g, '').length;
  const number = html`<strong class="${length >= longFrom ? 'sales-stat-long-value' : ''}">${value}</strong>`;
  // "12 张" must not break apart.
  if (countUnits.has(unit)) return html`<span class="sales-stat-value-line">${number}<small>${unit}</small></span>`;
  return html`${number}${unit && html`<small>${unit}</small>`}`;
}

/** The large figures above a report. */
export function salesStatCards(cards: readonly StatCard[], { icons = true } = {}): Markup {
  return html`${cards.map(
    ([icon, label, value, unit]) =>
      html`<article class="sales-stat">${icons && html`<i aria-hidden="true">${icon}</i>`}<div><span>${label}</span>${figure(value, unit)}</div></article>`,
  )}`;
}
