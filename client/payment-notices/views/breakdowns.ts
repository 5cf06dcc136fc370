/*
 * Draws the bar charts beside the records: money by channel or by method, and money by day. Both
 * keep only rows in the console's current currency, so that must be settled before they are
 * called. Channels and methods are measured against the sum, days against the largest day.
 */
import type { MPLabels, MPRecordsSnapshot } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { minorMoney } from '../console-state/formats';
import { fundingCode, fundingHtml } from '../console-state/funding';
import { mpConsole } from '../console-state/state';

/**
 * `Key` names the field that holds the code, so `row[key]` is known to be a string.
 */
type Row<Key extends string> = { readonly [name in Key]: string } & {
  readonly amount_minor: number;
  readonly currency: string;
};

const noStatistics = html`<p class="mp-empty">暂无统计</p>`;

/** What the chosen currency's money came by, each with its share of the whole. */
export function breakdownHtml<Key extends string>(rows: readonly Row<Key>[], key: Key, labels: MPLabels): Markup {
  const shown = rows.filter(({ currency }) => currency === mpConsole.currency);
  const sum = shown.reduce((total, { amount_minor }) => total + amount_minor, 0);
  if (shown.length === 0) return noStatistics;
  return html`${shown.map((row) => {
    const share = sum === 0 ? 0 : Math.min(100, (row.amount_minor / sum) * 100);
    const label = labels[row[key]] ?? '待确认';
    const name = key === 'method' ? fundingHtml(label, fundingCode({ method: row[key] })) : label;
    return chartRow(name, row.amount_minor, share, row[key]);
  })}`;
}

export function dailyChartHtml(daily: MPRecordsSnapshot['daily']): Markup {
  const rows = daily.filter(({ currency }) => currency === mpConsole.currency);
  // At least 1, so that days with nothing but zeros do not divide by zero. With 500 and 2000 the
  // bars are 25 and 100 percent wide.
  const largest = Math.max(1, ...rows.map(({ amount_minor }) => amount_minor));
  if (rows.length === 0) return noStatistics;
  return html`${rows.map(({ date, amount_minor }) => chartRow(date, amount_minor, (amount_minor / largest) * 100))}`;
}

function chartRow(label: string | Markup, minor: number, width: number, key = ''): Markup {
  return html`<div class="mp-chart-row" data-key="${key}"><span>${label}</span><b>${minorMoney(minor)}</b><i class="mp-bar" style="--width: ${width.toFixed(2)}%"></i></div>`;
}
