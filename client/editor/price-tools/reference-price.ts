/*
 * Looks up a price for the barcode in the editor and writes it, with its sources or the reason for
 * having none, into the reference panel. Typing goes through the schedule, which waits for a pause
 * and then loads; opening the panel and the retry button load at once. These ways share one timer
 * and one request number. Each reset clears the timer and raises the number, so an answer that was
 * asked for earlier no longer matches and is dropped. A request under way isn't aborted, merely
 * ignored.
 */
import { editorPaths, productUnknown, type ReferencePrice } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { isRefusedAs } from '../../core/requests/error';
import { provide, services } from '../../core/services';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { money } from '../../ui/numbers/amounts';
import { currentPosEditorBarcode } from '../shown-product';
import { barcodeProblem, noReference, referenceStatus } from './reference-price-texts';

/** What other shops ask for the product in the editor. */

const typingPause = 350;

/**
 * Set while a lookup waits for the typing to pause, null otherwise.
 */
let posReferenceTimer: ReturnType<typeof setTimeout> | null = null;
/**
 * Raised by each reset. A lookup shows its outcome only if the number is still the one it started
 * with.
 */
let posReferenceRequestId = 0;

const isPanelOpen = (): boolean => $('#togglePosReference')?.ariaExpanded === 'true';

function show(value: string, status: Markup): void {
  $('#posEditorReferencePrice')?.replaceChildren(value);
  setHtml($('#posEditorReferenceMeta'), status);
}

/**
 * Also the way to cancel: a waiting lookup never starts, and one already sent finds its number
 * outdated.
 */
function resetPosReferencePrice(status = ''): void {
  posReferenceRequestId += 1;
  if (posReferenceTimer !== null) clearTimeout(posReferenceTimer);
  posReferenceTimer = null;
  show('—', html`${status}`);
}

function scheduleEditorReferencePrice(): void {
  // Done even with the panel closed, so that a price found for the former barcode doesn't stay
  // beside the new one.
  resetPosReferencePrice('条码输完后自动查询');
  if (!isPanelOpen()) return;
  const problem = barcodeProblem(currentPosEditorBarcode());
  if (problem) {
    resetPosReferencePrice(problem);
    return;
  }
  posReferenceTimer = setTimeout(() => {
    posReferenceTimer = null;
    void loadEditorReferencePrice({ automatic: true });
  }, typingPause);
}

interface LookupOptions {
  /** The user didn't ask for it: problems are told in the panel alone. */
  automatic?: boolean;
}

/**
 * Never rejects because of a failed request: the failure is shown in the panel, and told as a
 * notice too unless the lookup was automatic.
 */
export async function loadEditorReferencePrice({ automatic = false }: LookupOptions = {}): Promise<void> {
  const barcode = currentPosEditorBarcode();
  const storeId = chosenStoreId();
  const tellUser = (message: string): void => {
    if (!automatic) services.notice(message, true);
  };
  const problem = barcodeProblem(barcode) || (storeId ? '' : '请先在商品查询里选择门店');
  resetPosReferencePrice(problem);
  if (problem) {
    // An empty barcode is no mistake of the user's, so it is explained in the panel without a
    // notice.
    if (barcode) tellUser(problem);
    return;
  }
  // Has to follow the reset above, which raises the number. Taken earlier, it would make this
  // lookup discard its own answer.
  const isCurrent = holdCurrent(() => posReferenceRequestId);
  show('查询中…', html`正在查询其他门店的价格…`);
  try {
    const path = `${editorPaths.referencePrices}${encodeURIComponent(barcode)}?store_id=${encodeURIComponent(storeId)}`;
    const reply = await services.api<ReferencePrice>(path);
    if (isCurrent()) showReference(reply);
  } catch (error) {
    if (isCurrent()) showFailure(error, tellUser);
  }
}

function showReference(reply: ReferencePrice): void {
  const { reference_price: price, sources = [] } = reply;
  // A source without `date` falls back on `updated_at`.
  const rows = sources.map(
    ({ name, price, date, updated_at, is_named }) =>
      html`<li${is_named && rawHtml(' class="is-named"')}><span>${name}</span><b>${money(price)}</b><span>${displayInquiryUpdateDate(date || updated_at)}</span></li>`,
  );
  const list = rows.length > 0 && html`<ul class="pos-reference-sources">${rows}</ul>`;
  // Compared with null and undefined rather than by truth, so a price of 0 is shown as an amount.
  // The status text makes the same distinction, which keeps the two in agreement.
  show(price === null || price === undefined ? noReference : money(price), html`${referenceStatus(reply)}${list}`);
}

function showFailure(error: unknown, tellUser: (message: string) => void): void {
  // An answer, not a failure.
  if (isRefusedAs(error, productUnknown)) {
    // No retry button and no notice here, since asking again would bring the same answer.
    show(noReference, html`其他门店没有这件商品`);
    return;
  }
  const message = connectionErrorText(error);
  show(noReference, html`没有查到：${message} <button class="key dense" type="button">重试</button>`);
  // The button was created by the line before and goes with the next status, so it needs its
  // listener each time.
  $('#posEditorReferenceMeta button')?.addEventListener('click', () => void loadEditorReferencePrice());
  tellUser(message);
}

export function startReferencePrice(): void {
  provide({ resetPosReferencePrice, scheduleEditorReferencePrice });
}
