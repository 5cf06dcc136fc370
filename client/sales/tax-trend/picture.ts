/*
 * Turns the months of a tax trend into a summary and an SVG curve. Amounts become numbers first,
 * then points in the chart's own units; the line, the area, the dots and the labels are all drawn
 * from those same points. The label layout may move an amount away from its point, and a leader
 * then joins the two.
 */
import type { TaxTrend } from '../../../contract/sales';
import { html, type Markup } from '../../core/dom';
import { wholeMoney } from '../../ui/numbers/amounts';
import { one } from '../charts/curve';
import { labels } from '../charts/drawing';
import { dolarMoney } from '../tax/amounts';
import {
  type TaxTrendLabel,
  type TaxTrendPoint,
  taxTrendCompact,
  taxTrendPointLabelLayout,
  trendChart,
} from './labels';

const { width, height, left, plotWidth, plotHeight, baseline } = trendChart;
const right = left + plotWidth;

/**
 * A negative or unreadable amount counts as 0, which keeps every point on or above the baseline.
 */
const amountOf = ({ tax_amount }: TaxTrend['points'][number]): number => Math.max(0, Number(tax_amount) || 0);

/**
 * Spreads the months evenly: twelve lie 520 / 11 ≈ 47.3 apart, from x 62 to 582, and a single one
 * stays at 62. `largest` must be above 0; half of it gives y = 252 - 0.5 * 204 = 150.
 */
function placePoints(points: TaxTrend['points'], largest: number): TaxTrendPoint[] {
  const step = points.length > 1 ? plotWidth / (points.length - 1) : 0;
  return points.map((point, index) => {
    const amount = amountOf(point);
    return { month: point.month, amount, x: left + index * step, y: baseline - (amount / largest) * plotHeight };
  });
}

/** The length lets a long figure be written smaller. */
function taxTrendSummaryAmount(amount: number): Markup {
  const text = wholeMoney(amount);
  return html`<strong style="--length: ${text.length}">${text}</strong>`;
}

/** The year's curve, with its sum and its highest month; there is at least one. */
export function taxTrendPicture(all: TaxTrend['points']): Markup {
  const amounts = all.map(amountOf);
  const highest = Math.max(...amounts);
  // With nothing but zeros, dividing by the highest would give NaN; dividing by 1 puts the points
  // on the baseline.
  const largest = Math.max(1, highest);
  const points = placePoints(all, largest);
  // Of several months with the same highest amount, the earliest in the list is named.
  const peak = points.find(({ amount }) => amount === highest);
  const total = amounts.reduce((sum, amount) => sum + amount, 0);

  const line = points.map(({ x, y }) => `${one(x)} ${one(y)}`).join(' L ');
  // Goes down to the baseline under the first and the last point, so that the filled shape closes
  // along it.
  const area = `M ${one(points[0]?.x ?? left)} ${baseline} L ${line} L ${one(points.at(-1)?.x ?? left)} ${baseline} Z`;
  const scale = [0, 0.25, 0.5, 0.75, 1].map((part) => ({ part, y: baseline - part * plotHeight }));
  const amountLabels = taxTrendPointLabelLayout(points);
  // SVG paints in the order written: the grid lies under the curve, and the dots and amounts cover
  // the ends of the leaders.
  return html`<dl class="tax-trend-summary"><div><dt>一年合计</dt><dd>${taxTrendSummaryAmount(total)}</dd></div><div><dt>最高 ${peak?.month}</dt><dd>${taxTrendSummaryAmount(highest)}</dd></div></dl>
    <svg viewBox="0 0 ${width} ${height}" role="img" aria-label="最近12个月的缴税金额">
      ${scale.map(({ y }) => html`<path class="sales-chart-grid" d="M ${left} ${one(y)} H ${right}"/>`)}
      ${labels(
        'amounts',
        scale.map(({ part, y }) => ({ x: 54, y: y + 4, text: taxTrendCompact(part * largest) })),
      )}
      <path class="sales-chart-axis" d="M ${left} ${baseline} H ${right}"/>
      <path class="tax-trend-area" d="${area}"/>
      <path class="sales-trend-line" d="M ${line}"/>
      ${points.map((point, index) => leader(point, amountLabels[index]))}
      ${points.map(({ month, amount, x, y }) => html`<circle class="sales-trend-dot" cx="${one(x)}" cy="${one(y)}" r="4.5"><title>${month}：${dolarMoney(amount)}</title></circle>`)}
      ${amountLabels.map(({ text, x, y }) => html`<text class="tax-trend-amount" x="${one(x)}" y="${one(y)}">${text}</text>`)}
      ${labels(
        'times',
        points.map(({ month, x }) => ({ x, y: height - 12, text: month.slice(5) })),
      )}
    </svg>`;
}

/** From a point to its amount, which may stand further away. */
function leader(point: TaxTrendPoint, label: TaxTrendLabel | undefined): Markup {
  if (!label) return html``;
  // Stops 14 units short of the label's y, on the side facing the point: from a point at 104 to a
  // label at 138 it ends at 124, from 100 to 76 at 90.
  const end = label.y > point.y ? label.y - 14 : label.y + 14;
  return html`<path class="tax-trend-leader" d="M ${one(point.x)} ${one(point.y)} L ${one(label.x)} ${one(end)}"/>`;
}
