/*
 * Loads one label, shows its fields and its events in a dialog, and lets a permitted user void it.
 * Two variables are shared: shownId names the label on show, and openings is raised with each
 * opening and closing. An answer that arrives after openings has changed belongs to something the
 * user has left, and is not drawn. Voiding sends the form, reads the label again through
 * openLabelDetail and then refreshes the list.
 */
import type { ScaleLabelRecord } from '../../../contract/scale-labels';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { isRecord } from '../../core/json-record';
import { isPanelShown } from '../../core/navigation/shown-area';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { withoutVendorNames } from '../../core/values/vendor-names';
import { formatMinor, formatScaleTime } from '../scale-labels-page/formats';
import { showScaleFailure } from '../scale-labels-page/message';
import { scaleApiRequest } from '../scale-labels-page/request';
import { mayScale } from '../scale-labels-page/state';
import { eventWords, joined, reasonWord, stateWord, voidReasons, wholeDays } from '../scale-labels-page/words';

/** The whole story of one label. */

let shownId = '';
/**
 * Only a change of this number matters, so raising it twice for one closing, by closeDetail and by
 * the close event, is fine.
 */
let openings = 0;

const detailDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#scaleDetail');

const barcodeLabel = '标签条码';
const matchMethods = { barcode: barcodeLabel, product_code: '商品代码＋标签金额' };

const voidedText = '这张标签已经作废，不再等待销售。';

function explanation(label: ScaleLabelRecord): string {
  switch (label.explanation) {
    case 'sold':
      return `${formatScaleTime(label.sold_at)} 已经售出，订单 ${label.receipt_no || '—'}。`;
    case 'voided':
      return voidedText;
    case 'overdue':
      return `${formatScaleTime(label.due_at)} 前没有售出。请看看货还在不在：在就尽快处理，不在请作废。`;
    case 'unsold':
      // The till has sold a matching label, but this one was not written off by itself, so the
      // text asks for a check instead of naming a deadline.
      if (label.needs_review)
        return `收银台 ${formatScaleTime(label.sold_at)} 卖出过一张这样的标签，订单 ${label.receipt_no || '—'}。核对无误后，可在“设置”里改为自动核销。`;
      return `还没有售出。到 ${formatScaleTime(label.due_at)} 仍未售出就算超期。`;
  }
}

function rowsOf(label: ScaleLabelRecord): [string, string][] {
  // The hours left over after whole days: 100000 seconds leave 13600 after one day, which gives 3
  // hours.
  const hours = Math.floor((label.age_seconds % 86_400) / 3600);
  return [
    ['商品', label.product_name],
    ['金额', formatMinor(label.amount_minor)],
    ['状态', joined(stateWord(label.status), label.needs_review && '暂停自动核销，待核对')],
    [barcodeLabel, label.barcode],
    ['商品代码', label.product_code],
    ['标签编号', label.id],
    ['规则版本', String(label.rule_version)],
    ['纳入时间', formatScaleTime(label.registered_at)],
    ['超期截止', formatScaleTime(label.due_at)],
    ['销售时间', formatScaleTime(label.sold_at)],
    ['订单号', label.receipt_no],
    ['收银台', label.register],
    ['已放', `${wholeDays(label.age_seconds)} ${hours} 小时`],
    ['收银员', label.cashier],
    ['核销方式', label.match_method ? matchMethods[label.match_method] : ''],
    ['曾经超期', label.was_overdue ? '是' : '否'],
    ['作废原因', withoutVendorNames(joined(reasonWord(label.void_reason), label.void_note))],
  ];
}

/** What an event adds to its name; what can't be read adds nothing. */
function eventDetail(text: string): string {
  let detail: unknown;
  try {
    detail = JSON.parse(text);
  } catch {
    return '';
  }
  // Text can be valid JSON and still be a bare number or null, which has no fields to read.
  if (!isRecord(detail)) return '';
  // Missing fields become empty strings here, so that the word "undefined" never reaches the page.
  const [receipt, reason, note] = [detail.receipt_no, detail.reason, detail.note].map((part) => String(part ?? ''));
  return withoutVendorNames(joined(receipt && `订单 ${receipt}`, reason && reasonWord(reason), note));
}

/**
 * A type without a word of its own is shown by its raw name, so no event drops out of the story.
 */
const eventLine = ({ type, created_at, detail }: ScaleLabelRecord['events'][number]): Markup =>
  html`<li><b>${eventWords[type] ?? type}</b><span>${joined(formatScaleTime(created_at), eventDetail(detail))}</span></li>`;

export async function openLabelDetail(id: string): Promise<void> {
  openings += 1;
  const isWanted = holdCurrent(() => openings);
  const label = await scaleApiRequest<ScaleLabelRecord>(`/${encodeURIComponent(id)}`);
  // It opens over nothing that the user has gone on to.
  if (!isWanted() || !isPanelShown('scaleTracking')) return;
  // Set only once the answer is accepted, so a failed or overtaken opening leaves the former label
  // in place for voiding.
  shownId = label.id;
  setHtml(
    $('#scaleDetailBody'),
    html`<p class="scale-explanation ${label.status}">${explanation(label)}</p>
      <dl>${rowsOf(label).map(([name, value]) => html`<div><dt>${name}</dt><dd>${value || '—'}</dd></div>`)}</dl>
      <h3>经过</h3><ol>${label.events.map(eventLine)}</ol>`,
  );
  const form = $<HTMLFormElement>('#scaleVoidForm');
  form?.reset();
  // A label that is sold or already voided has nothing left to void, whatever the user's
  // permissions.
  if (form) form.hidden = !mayScale('void') || label.status === 'sold' || label.status === 'voided';
  showDetailMessage('');
  // After voiding, the dialog is already open and only its content is renewed.
  if (!detailDialog()?.open) detailDialog()?.showModal();
}

function showDetailMessage(text: string): void {
  const line = $('#scaleDetailMessage');
  if (line) line.textContent = text;
}

async function voidLabel(form: HTMLFormElement): Promise<void> {
  // Taken before the request, since another label may be on show by the time the answer comes.
  const id = shownId;
  const isStillShown = holdCurrent(() => openings);
  try {
    await scaleApiRequest(`/${encodeURIComponent(id)}/void`, 'POST', Object.fromEntries(new FormData(form)));
  } catch (error) {
    // If the user has moved on, the dialog's own line would blame the wrong label, so the failure
    // goes to the page's message instead.
    if (isStillShown()) showDetailMessage(errorMessage(error));
    else showScaleFailure(error);
    return;
  }
  if (isStillShown()) {
    form.hidden = true;
    // It is voided, whether or not its story can be read anew.
    setHtml($('#scaleDetailBody'), html`<p class="scale-explanation voided">${voidedText}</p>`);
    showDetailMessage('');
    // A failure here is dropped on purpose: the short text set above already tells the truth about
    // the label.
    await openLabelDetail(id).catch(() => {});
  }
  await services.loadScaleRecords().catch(() => {
    // The list is read again in a few seconds.
  });
}

export function closeDetail(): void {
  // Raised even when no dialog is open yet, so that a label still being loaded won't open
  // afterwards.
  openings += 1;
  detailDialog()?.close();
}

export function startDetail(): void {
  // The option values are the keys of voidReasons, and the form sends the chosen one as the
  // reason.
  const reasons = Object.entries(voidReasons).map(([reason, word]) => html`<option value="${reason}">${word}</option>`);
  setHtml($('#scaleVoidForm [name="reason"]'), html`${reasons}`);
  // Also by Escape
  detailDialog()?.addEventListener('close', () => {
    openings += 1;
    // The list was drawn anew below it, and the keyboard has lost its place there.
    const row = $(`#scaleList [data-scale-id="${CSS.escape(shownId)}"]`);
    // The focus falls back to the body when the focused element is gone. If the user has already
    // put it elsewhere, it is left there.
    if (document.activeElement === document.body) row?.focus({ preventScroll: true });
  });
  $('#scaleVoidForm')?.addEventListener('submit', (event) => {
    event.preventDefault();
    if (event.target instanceof HTMLFormElement) void voidLabel(event.target);
  });
}
