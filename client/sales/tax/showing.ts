/*
 * Draws a month of tax figures: the totals, the amounts in the form, when they were saved, and the
 * comparison. Drawing a record also remembers it in the shared state together with the scope it
 * was drawn for, and the check for a shown month relies on both. The views for reading and for
 * failure replace the totals but leave that memory alone, so the form still counts as belonging to
 * the month last drawn.
 */
import type { TaxComparison, TaxInbound, TaxInvoiceMonth } from '../../../contract/sales';
import type { Month } from '../../../contract/values';
import { $, html, type Markup, rawHtml, setHtml, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { answersHold } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { icon } from '../../ui/look/icons';
import { salesScope } from '../session/scope';
import { type StatCard, salesStatCards } from '../session/stat-cards';
import { dolarMoney } from './amounts';
import { renderTaxBankInputs } from './bank-deposits';
import { bankDepositPercentView, type TaxPercentView, taxDifferencePercentView } from './percentages';

/** Whose figures are shown. */
let shownScope = '';

/** What stands in the form is what this month has, and not another one's, another shop's or nothing that was ever read. */
export const showsTaxMonth = (month: Month): boolean =>
  state.taxInvoiceData?.month === month && answersHold(shownScope, salesScope());

const cards = (all: readonly StatCard[]): Markup => salesStatCards(all, { icons: false });
/**
 * Replaces both cards at once, including a failure message that may stand in their place.
 */
const showOutput = (total: string, tax: string): void =>
  setHtml($('#outboundTaxTotals'), cards([card('合计金额', total), card('交税金额', tax)]));
const card = (label: string, value: string, unit = ''): StatCard => ['', label, value, unit];

export function renderTaxInvoiceData(record: TaxInvoiceMonth): void {
  // Record and scope are set together: were one left behind, showsTaxMonth would accept figures of
  // another shop or refuse the right ones.
  state.taxInvoiceData = record;
  shownScope = salesScope();
  const { start_date, end_date, outbound, inbound, comparison, arca } = record;
  setOptionalTextContent('taxInvoiceRangeLabel', `${start_date} 至 ${end_date}`);
  showOutput(dolarMoney(outbound.total_amount), dolarMoney(outbound.tax_amount));
  // A month without saved input shows 0 in both fields; that it was never saved is told by the
  // status line instead.
  services.setPosMoneyField($('#arcaInboundTotal'), inbound?.inbound_total ?? 0);
  services.setPosMoneyField($('#arcaInboundTax'), inbound?.inbound_tax ?? 0);
  renderTaxBankInputs(inbound);
  showSavedTime(inbound);
  showComparison(comparison);
  const link = $<HTMLAnchorElement>('#openArcaInvoices');
  // Without an address the link keeps the one it had.
  if (link && arca.sign_in_url) link.href = arca.sign_in_url;
}

function showSavedTime(inbound: TaxInbound | null): void {
  setOptionalTextContent(
    'arcaInboundStatus',
    inbound ? `上次保存 ${displayInquiryUpdateDate(inbound.updated_at)}` : '尚未保存',
  );
  $('#arcaInboundStatus')?.classList.toggle('is-saved', inbound !== null);
}

/**
 * The percentages are what is left of the comparison once the three amounts are taken out; they go
 * through views of their own, which can carry a warning.
 */
function showComparison({ output_tax, input_tax, tax_difference, ...percents }: TaxComparison): void {
  const amounts = cards([
    card('销项税额', dolarMoney(output_tax)),
    card('进项税额', dolarMoney(input_tax)),
    card('税额差', dolarMoney(tax_difference), '仅供核对'),
  ]);
  const taxes = percentCard('税额差比例', taxDifferencePercentView(percents.tax_difference_percent));
  const deposits = percentCard('销项票与银行入账差比例', bankDepositPercentView(percents.bank_deposit_percent));
  setHtml($('#taxComparisonTotals'), html`${amounts}${taxes}${deposits}`);
}

/**
 * A warning puts its reason both in the title and in the visible text; without one, the card ends
 * after the figure.
 */
const percentCard = (label: string, { display, warning, reason }: TaxPercentView): Markup =>
  html`<article class="sales-stat"><div><span>${label}</span><strong>${display}</strong>${
    warning && html`<em title="${reason}">${rawHtml(icon('warn', 'small'))}${reason}</em>`
  }</div></article>`;

/**
 * Touches the range label and the totals alone. The form and the comparison stay as they were, so
 * amounts can be typed while the month is read.
 */
export function showTaxReading(month: Month): void {
  setOptionalTextContent('taxInvoiceRangeLabel', `正在读取 ${month} 的收银税票`);
  // The dashes come first because they create the strong elements that the loop then fills with
  // placeholders; after a failure there would be none to find.
  showOutput('—', '—');
  for (const figure of document.querySelectorAll('#outboundTaxTotals strong'))
    setHtml(figure, html`<i class="bone"></i>`);
}

/** Figures of another month must not seem to be those that are missing. */
export function showTaxFailure(month: Month, message: string): void {
  setOptionalTextContent('taxInvoiceRangeLabel', `没有读取到 ${month} 的收银税票`);
  setHtml(
    $('#outboundTaxTotals'),
    html`<p class="tax-failure" role="alert">${rawHtml(icon('warn'))}<span>${message}</span></p>`,
  );
  // When the form already holds this month, as after a failed second reading, its saved status and
  // comparison are still right and stay.
  if (showsTaxMonth(month)) return;
  // With May drawn and June failing, the status says that May is still here; with nothing drawn
  // yet, it says that no saved data has been read.
  const shown = state.taxInvoiceData?.month;
  setOptionalTextContent('arcaInboundStatus', shown ? `这里还是 ${shown} 的数据` : '还没有读到以前保存的数据');
  $('#arcaInboundStatus')?.classList.remove('is-saved');
  // Rebuilt with dashes and without the percentage cards, since no comparison exists for the month
  // asked for.
  setHtml($('#taxComparisonTotals'), cards(['销项税额', '进项税额', '税额差'].map((label) => card(label, '—'))));
}
