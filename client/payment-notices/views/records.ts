/*
 * Draws the list of payment records as markup, without touching the page. `renderRecordRows`
 * chooses the form: the phone's own list where there is one, a blank notice where there are no
 * records, else a table together with cards. Table and cards share the small functions for amount,
 * fee, status and keys, so a change there shows in both.
 */
import type { MPAccount, MPPaymentRecord, PaymentStatus } from '../../../contract/payment-notices';
import { html, type Markup, rawHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { minorMoney, none, paymentTime } from '../console-state/formats';
import { channelTitle, fundingCode, fundingHtml } from '../console-state/funding';
import { chosenValue, isPhone } from '../console-state/place';

/**
 * Money that did not come or did not stay. `isFeeDue` is narrower on purpose of its own test:
 * there, refunded and charged back income still counts.
 */
const failed: ReadonlySet<PaymentStatus> = new Set(['rejected', 'charged_back', 'cancelled', 'refunded']);

function statusBadge({ status, status_label }: Pick<MPPaymentRecord, 'status' | 'status_label'>): Markup {
  // Approved gets no extra class; a status that is neither approved nor in `failed` looks pending.
  const look = failed.has(status) ? ' is-failed' : status === 'approved' ? '' : ' is-pending';
  return html`<span class="mp-status${look}">${status_label}</span>`;
}

const unsettled = '待确认';
const directionText = (record: Pick<MPPaymentRecord, 'direction'>): string =>
  record.direction === 'expense' ? '支出' : '收入';
/** Money that was paid out, or never came, costs nothing. */
const isFeeDue = ({ direction, status }: MPPaymentRecord): boolean =>
  direction === 'income' && status !== 'rejected' && status !== 'cancelled';
function feeText(record: MPPaymentRecord): string {
  // Only null means unknown. A fee of 0 is a known fee and is shown as money.
  if (record.fee_minor !== null) return minorMoney(record.fee_minor, record.currency);
  // Approved income without a fee reads `待确认`, since the fee may still come; an expense or a
  // rejected payment gets the sign for none.
  return isFeeDue(record) ? unsettled : none;
}
const netText = ({ net_minor, currency }: MPPaymentRecord): string =>
  net_minor === null ? none : minorMoney(net_minor, currency);

/**
 * The minus comes from the direction and not from the amount. The refund is a line of its own and
 * is not taken off the amount above it.
 */
function amountHtml({ amount_minor, refunded_minor, currency, direction }: MPPaymentRecord): Markup {
  const refund = refunded_minor !== 0 && html`<small>已退 ${minorMoney(refunded_minor, currency)}</small>`;
  return html`<b>${direction === 'expense' && '− '}${minorMoney(amount_minor, currency)}</b>${refund}`;
}

const methodHtml = (record: MPPaymentRecord): Markup => fundingHtml(record.method_label, fundingCode(record));

/**
 * The movement's id goes with its merchant's, as `openPaymentDetail` needs both. These attributes
 * are also the marks by which `keepFocus` finds the key again after a redraw.
 */
function keysHtml({ id, merchant_id }: MPPaymentRecord): Markup {
  return html`<button class="key dense mp-text-button" type="button" data-mp-detail="${id}" data-mp-merchant="${merchant_id}">详情</button><button class="key dense bare mp-text-button" type="button" data-mp-replay="${id}" data-mp-merchant="${merchant_id}">重播</button>`;
}

function tableHtml(records: readonly MPPaymentRecord[], hasFees: boolean): Markup {
  // Head and rows must ask the same `hasFees`, or the columns shift: there are six without fees
  // and eight with them. Leaving them out relies on `html` drawing nothing for `false`.
  const fees = hasFees && html`<th class="mp-money">手续费</th><th class="mp-money">净额</th>`;
  return html`<table class="mp-table${hasFees && ' has-fees'}"><thead><tr><th>时间</th><th>收支</th><th class="mp-money price">金额</th><th>${channelTitle(chosenValue('mpDirection'))} / 资金来源</th>${fees}<th>状态</th><th><span class="visually-hidden">操作</span></th></tr></thead><tbody>${records.map(
    (record) =>
      html`<tr data-mp-id="${record.id}"><td>${paymentTime(record.timestamp)}</td><td>${directionText(record)}<small>${record.id}</small></td><td class="mp-money price">${amountHtml(record)}</td><td>${record.channel_label}<small>${methodHtml(record)}</small></td>${
        hasFees && html`<td class="mp-money">${feeText(record)}</td><td class="mp-money">${netText(record)}</td>`
      }<td>${statusBadge(record)}</td><td class="mp-keys">${keysHtml(record)}</td></tr>`,
  )}</tbody></table>`;
}

function cardsHtml(records: readonly MPPaymentRecord[], hasFees: boolean, accounts: readonly MPAccount[]): Markup {
  // Ids are compared as strings. An account that is not found and one with an empty name both read
  // `收款账户`.
  const accountName = (id: string): string =>
    accounts.find((account) => String(account.id) === String(id))?.name || '收款账户';
  return html`<div class="mp-mobile-list">${records.map(
    (record) =>
      html`<article class="mp-receipt-card" data-mp-id="${record.id}"><header><span>${amountHtml(record)}</span>${statusBadge(record)}</header><p>${directionText(record)} · ${paymentTime(record.timestamp)}</p><p>${accountName(record.merchant_id)}</p><p>${record.channel_label} · ${methodHtml(record)}</p>${
        hasFees && html`<p>手续费 ${feeText(record)}</p><p>净额 ${netText(record)}</p>`
      }<footer>${keysHtml(record)}</footer></article>`,
  )}</div>`;
}

/** The phone's own list; null where there is none, or where it fails: the table shows the same. */
function activityHtml(records: readonly MPPaymentRecord[]): Markup | null {
  if (!isPhone()) return null;
  try {
    // Without the phone's renderer this is undefined, which the next line turns into null like any
    // other answer that is no string.
    const list: unknown = window.VarnoMPActivity?.render(records);
    return typeof list === 'string' ? rawHtml(list) : null;
  } catch (error) {
    // Reports the error to the page's global handler and carries on, so a failing list costs the
    // reader nothing but its own look.
    reportError(error);
    return null;
  }
}

export function renderRecordRows(
  records: readonly MPPaymentRecord[],
  hasFees: boolean,
  accounts: readonly MPAccount[],
): Markup {
  // With fees the phone's list is passed over. It is asked before the check for emptiness, so it
  // is also handed an empty list.
  const activity = hasFees ? null : activityHtml(records);
  if (activity) return activity;
  if (records.length === 0) return blank('blank', '这段日期没有流水', '换一个日期，或者去掉筛选条件再看。');
  // Both forms are put in the page, and nothing here chooses between them.
  return html`${tableHtml(records, hasFees)}${cardsHtml(records, hasFees, accounts)}`;
}
