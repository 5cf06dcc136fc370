/*
 * Fills the strip of statistics with a card for income and one for expense, and opens a dialog
 * with the ring and the channels behind each. `mountDirectionCards` stores the two models, which
 * the dialog reads when it is drawn, and remembers for each strip which question its cards answer.
 * When the question changes, the cards can't be shown or other content takes their place, an open
 * breakdown is closed.
 */
import type { MPRecordsSnapshot, PaymentDirection } from '../../../contract/payment-notices';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import { minorMoney } from '../console-state/formats';
import type { MPView } from '../console-state/state';
import { closeDetailDialog, openDetailDialog } from '../views/dialog';
import { type DirectionModel, directionModel } from './directions';
import { raisedMoney } from './raised-cents';
import { legendRow, ringHtml, ringSum } from './share-chart';

/** What came in and what went out, each with the ways by which it did. */

const words = {
  income: { label: '收入', key: 'mpPaymentBreakdown', sign: '' },
  expense: { label: '支出', key: 'mpExpenseBreakdown', sign: '− ' },
} as const satisfies Record<PaymentDirection, { label: string; key: string; sign: string }>;

/** These speak of something else than the movements' sums. */
const viewsWithout: ReadonlySet<MPView> = new Set(['rates', 'reconcile', 'settings']);

const cardsClass = 'mp-direction-stats';

function cardHtml({ direction, currency, amount, count: movements, successCount }: DirectionModel): Markup {
  const { label, key, sign } = words[direction];
  const open = html`<button class="key dense bare mp-direction-open" type="button" id="${key}" aria-label="${label}详情">详情</button>`;
  // The successful ones are mentioned only where they are fewer: 5 of 5 shows just the 5, while 3
  // of 5 shows both.
  return html`<article class="mp-stat mp-direction-card mp-direction-${direction}"><div class="mp-direction-heading"><span>${label}</span>${open}</div><strong class="mp-direction-value" data-auto-fit-number data-auto-fit-important data-auto-fit-minimum-size="12">${sign}${raisedMoney(amount, currency)}</strong><small>${label} ${count(movements)} 笔${successCount < movements && `，成功 ${count(successCount)} 笔`}</small></article>`;
}

const countsText = (all: number, successful: number): string => `共 ${count(all)} 笔，成功 ${count(successful)} 笔`;

/**
 * `count` stays inside `counts` here, because as a name of its own it would hide the imported
 * `count` that formats numbers.
 */
export function directionChart({ direction, currency, amount, rows, ...counts }: DirectionModel): Markup {
  const { label } = words[direction];
  const centre = html`<span>${label}</span><span>${currency}</span>${ringSum(amount, currency)}`;
  const lines = rows.map((row) =>
    legendRow(
      row,
      currency,
      html`<small class="mp-direction-channel-count">${count(row.count)} 笔，成功 ${count(row.successCount)}</small>`,
    ),
  );
  const legend =
    rows.length > 0
      ? html`<ul class="mp-payment-methods">${lines}</ul>`
      : html`<p class="mp-direction-empty">这段日期没有${label}</p>`;
  return html`<section class="mp-payment-summary mp-direction-breakdown" data-summary-direction="${direction}"><p class="mp-direction-breakdown-meta"><span>${label} · ${currency}</span><span>${countsText(counts.count, counts.successCount)}</span></p>${ringHtml(rows, `${label} ${minorMoney(amount, currency)}`, centre)}${legend}</section>`;
}

/** The dialog is shared: only what was opened here is closed here. */
function closeBreakdown(): void {
  if ($('#mpDetailDialog[open] .mp-direction-breakdown')) closeDetailDialog();
}

/** What the cards in each strip were asked for. */
const shown = new WeakMap<Element, string>();
/** What they show now. */
let models: readonly DirectionModel[] = [];

/** Whoever writes something else into the strip takes the breakdown's sums away too. */
function followStrip(stats: Element): void {
  new MutationObserver(() => {
    // Observers run after the script that made the change, so the strip's own redrawing already
    // has its cards back by now and passes. An empty entry means that the breakdown has been dealt
    // with.
    if (!shown.get(stats) || stats.querySelector('.mp-direction-card')) return;
    // Emptied and not deleted: `mountDirectionCards` takes a strip that is in the map as already
    // observed, and a second observer would be added otherwise.
    shown.set(stats, '');
    closeBreakdown();
  }).observe(stats, { childList: true });
}

/**
 * A key for the question, not for the answer: new payments under the same currency, filters and
 * accounts give the same key, so an open breakdown stays open.
 */
function askedFor(snapshot: MPRecordsSnapshot, currency: string): string {
  const { selected_filters, selected_channels, selected_funding_sources, accounts } = snapshot;
  const ids = accounts?.map(({ id }) => id);
  return JSON.stringify([currency, selected_filters, selected_channels, selected_funding_sources, ids]);
}

function openBreakdown(direction: PaymentDirection): void {
  openDetailDialog(
    `${words[direction].label}详情`,
    () => html`${models.filter((model) => model.direction === direction).map(directionChart)}`,
  );
}

/** Answers whether the sums agree and the cards are shown; otherwise the strip stays as it is. */
export function mountDirectionCards(
  snapshot: MPRecordsSnapshot,
  currency: string,
  { mode }: { mode: MPView },
): boolean {
  const stats = $('#mpStats');
  if (!stats) return false;
  const income = directionModel(snapshot, currency, 'income');
  const expense = directionModel(snapshot, currency, 'expense');
  // One direction that doesn't add up is enough to withhold both cards.
  if (!income || !expense || viewsWithout.has(mode)) {
    stats.classList.remove(cardsClass);
    closeBreakdown();
    return false;
  }
  models = [income, expense];
  const asked = askedFor(snapshot, currency);
  if (!shown.has(stats)) followStrip(stats);
  // Compared before the new key is stored below. A strip seen for the first time has no key and
  // closes the breakdown as well.
  if (shown.get(stats) !== asked) closeBreakdown();
  shown.set(stats, asked);
  stats.classList.add(cardsClass);
  setHtml(stats, html`${models.map(cardHtml)}`);
  // The buttons have just been written anew, so their listeners have to be attached after each
  // drawing.
  for (const { direction } of models)
    $(`#${words[direction].key}`)?.addEventListener('click', () => openBreakdown(direction));
  return true;
}
