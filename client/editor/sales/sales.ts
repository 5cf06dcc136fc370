/*
 * Reads how much of a product was sold and hands the quantities to the figures. A read passes
 * through fixed stages: beginRead overtakes the one before and notes what must stay true,
 * requestSales asks, and after the wait the read is dropped, repeated, or ended as failed or done.
 * The request number in state decides which read may still draw, and resetPosSales raises it when
 * another product takes the editor. On the phone a read also shows that it is running and has a
 * time limit.
 */
import { editorPaths, type ProductSales, productParts } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { shopToday } from '../../ui/dates/buenos-aires-time';
import type { PosSalesOptions } from '../inner-services';
import { settle } from '../opening/reads';
import {
  areUsualQuantitiesAwaited,
  forgetChosenRange,
  hasUsualQuantities,
  promptWord,
  type RangeFigures,
  setPosSalesReadState,
  showFailed,
  showReading,
  showSelectedCard,
  showSelectedQuantity,
  showUsualQuantities,
  tellSalesStatus,
} from '../sales-figures/figures';
import {
  currentPosEditorBarcode,
  holdsExistingProduct,
  isPhoneDraft,
  posRecentSalesOrderScope,
} from '../shown-product';
import { posProductSalesEnabled, salesWaitForUser, syncPosProductSalesPolicy } from './policy';
import { resetPosRecentSales } from './recent-panel';

/** How much of the product was sold: today, in thirty days and in a range that the user chooses. */

const phoneLimit = 12_000;
const tooLate = '超过 12 秒没有结果，请再查一次';

/** One read of the figures. */
interface SalesRead {
  barcode: string;
  options: PosSalesOptions;
  controller: AbortController;
  /** On the phone: the figures that say they are being read. */
  waiting: RangeFigures | null;
  /** The figures of today and of thirty days stay as they are. */
  selectedOnly: boolean;
  isLatest: CurrencyTest;
  /** The editor still wants it, whoever may read by now. */
  isWanted: CurrencyTest;
  isSameScope: CurrencyTest;
}

async function loadPosSales(barcode: string, options: PosSalesOptions = {}): Promise<boolean> {
  if (!options.manual && salesWaitForUser()) return false;
  // Dates written as year, month and day compare as text in order of time: 2026-03-12 is greater
  // than 2026-03-11. A missing end date passes. The check stands before beginRead, so a refused
  // range doesn't abort a running read.
  if (options.rangeKey === 'custom' && (options.endDate ?? '') > shopToday()) {
    tellSalesStatus('结束日期不能晚于今天，请重新选择');
    return false;
  }
  const read = beginRead(barcode, options);
  const outcome = await settle(requestSales(read));
  // Only the owner clears the field; a newer read may have its own controller there by now.
  if (state.posSalesController === read.controller) state.posSalesController = null;
  // The order of these checks matters. An unwanted read must neither repeat itself nor report an
  // error, and an answer given under another scope must not be drawn even if it succeeded.
  if (!read.isWanted()) return dropRead(read);
  if (!read.isSameScope()) return readInNewScope(read);
  return 'error' in outcome ? endFailed(read, outcome.error) : endRead(read, outcome.value);
}

function beginRead(barcode: string, options: PosSalesOptions): SalesRead {
  const { showSelected = false, isCurrent = () => true, manual = false } = options;
  state.posSalesController?.abort();
  const controller = new AbortController();
  state.posSalesController = controller;
  state.posSalesRequestId += 1;
  const isLatest = holdCurrent(() => state.posSalesRequestId);
  // The scope is left out here, because a change of scope alone leads to a repeat and not to a
  // drop.
  const isWanted = (): boolean =>
    isLatest() && currentPosEditorBarcode() === barcode && isCurrent() && (manual || posProductSalesEnabled());
  tellSalesStatus('');

  const onPhone = isAndroidInquiryClient();
  // Today and thirty days can stay only if they were loaded for this very barcode; otherwise a
  // range read on the phone has to fill them too.
  const selectedOnly = onPhone && showSelected && state.posSalesLoadedBarcode === barcode;
  // Null means the computer, and requestSales goes by it as well: no time limit, but transient
  // retries.
  const waiting = onPhone ? { always: !selectedOnly, selected: showSelected } : null;
  if (waiting) showReading(waiting);
  if (waiting?.selected) showSelectedCard(true);
  const isSameScope = holdCurrent(posRecentSalesOrderScope);
  return { barcode, options, controller, waiting, selectedOnly, isLatest, isWanted, isSameScope };
}

function requestSales({ barcode, options, controller, waiting }: SalesRead): Promise<ProductSales> {
  const { rangeKey = '30', startDate, endDate, metadataOverlap = false } = options;
  const query = new URLSearchParams({ range_key: rangeKey });
  if (startDate) query.set('start_date', startDate);
  if (endDate) query.set('end_date', endDate);
  const path = `${editorPaths.product}${encodeURIComponent(barcode)}${productParts.sales}?${query}`;
  // The signal is a parameter because it comes from two sides: from withinAnswerLimit on the
  // phone, and straight from the controller on the computer.
  const ask = (signal: AbortSignal): Promise<ProductSales> =>
    services.api(path, {
      preserveDatabaseSessionOnForbidden: true,
      signal,
      transientRetry: waiting === null,
      editorSalesMetadataOverlap: metadataOverlap,
    });
  const { signal } = controller;
  return waiting ? withinAnswerLimit(ask, phoneLimit, { signal, tooLate }) : ask(signal);
}

/** Nothing else ends the waiting of a read that nobody wanted any more; the user can ask again. */
function dropRead({ waiting, isLatest }: SalesRead): false {
  // If a newer read or a reset has raised the number, the figures are no longer this read's to
  // change.
  if (!waiting || !isLatest()) return false;
  // Sales may have been switched off during the read; the figures then invite a tap instead of
  // showing a dash.
  if (waiting.always) setPosSalesReadState(posProductSalesEnabled() ? '—' : promptWord);
  if (waiting.selected) setPosSalesReadState('—', false, true);
  return false;
}

/** The access may have been renewed by the read itself: it is repeated once. */
async function readInNewScope({ barcode, options, waiting }: SalesRead): Promise<boolean> {
  // Once the editor is closed and no product is being opened, nobody would see a repeat.
  if (!isEditorOpen() && !state.posProductOpenPromise) return false;
  if (options.retryOnScopeChange === false) {
    const awaited = awaitedFigures(waiting);
    if (awaited) showFailed(awaited);
    tellSalesStatus('账号、门店或数据库刚刚变化，请重新查询销量');
    return false;
  }
  // The repeat starts again at beginRead with a new number and the present scope. It keeps the
  // range and manual, and retryOnScopeChange false makes it the last one.
  return services.loadPosSales(barcode, { ...options, metadataOverlap: false, retryOnScopeChange: false });
}

function endRead({ barcode, options, selectedOnly }: SalesRead, reply: ProductSales): true {
  const { showSelected, manual } = options;
  renderPosSales(reply, { showSelected, selectedOnly, manual });
  // A read of the range alone leaves the mark as it is: it was this barcode already when the read
  // began.
  if (!selectedOnly) state.posSalesLoadedBarcode = barcode;
  return true;
}

function endFailed({ barcode, options, controller, waiting, selectedOnly }: SalesRead, error: unknown): false {
  // An abort through the controller ends quietly, even with throwOnError. Running out of the
  // twelve seconds doesn't abort this controller, so that case goes on to the message below.
  if (controller.signal.aborted) return false;
  const keepsEarlier = state.posSalesLoadedBarcode === barcode && hasUsualQuantities();
  const awaited = awaitedFigures(waiting);
  // For a range read on the phone, waiting has always set to false, so only the chosen range is
  // marked as failed.
  if (awaited && (selectedOnly || !keepsEarlier)) showFailed(awaited);
  const reason = connectionErrorText(error);
  if (keepsEarlier && !selectedOnly) tellSalesStatus(`显示的是刚才读到的销量，没有更新：${reason}`);
  else tellSalesStatus(`销量没有读到：${reason}`);
  // Thrown last, so that the page already tells of the failure when the caller catches it.
  if (options.throwOnError) throw error;
  return false;
}

/** On the computer none say that they are being read, unless a product has opened before them. */
function awaitedFigures(waiting: RangeFigures | null): RangeFigures | null {
  return waiting ?? (areUsualQuantitiesAwaited() ? { always: true, selected: false } : null);
}

interface RenderOptions {
  showSelected?: boolean;
  selectedOnly?: boolean;
  manual?: boolean;
}

function renderPosSales(reply: ProductSales, options: RenderOptions = {}): void {
  const { showSelected = false, selectedOnly = false, manual = false } = options;
  if (!manual && salesWaitForUser()) return;
  const { today, last_30_days, selected } = reply;
  // A part missing from the reply arrives as undefined and is shown as 0.
  if (!selectedOnly) showUsualQuantities(today?.quantity, last_30_days?.quantity);
  showSelectedCard(showSelected);
  if (showSelected) showSelectedQuantity(selected?.label, selected?.quantity);
  else setPosSalesReadState('—', false, true);
  tellSalesStatus('');
}

/** For a product that has just taken the editor. */
function resetPosSales(): void {
  // Raised although no read starts here: an aborted read still settles later, and must then find
  // itself overtaken.
  state.posSalesRequestId += 1;
  state.posSalesController?.abort();
  Object.assign(state, { posSalesController: null, posSalesManualRequest: null, posSalesLoadedBarcode: null });
  forgetChosenRange();
  tellSalesStatus('');
  const willRead = isAndroidInquiryClient() && holdsExistingProduct() && !isPhoneDraft();
  // The phone shows an existing product's figures as being read at once, before any request; a
  // draft, a new product or the computer gets a dash.
  setPosSalesReadState(willRead ? '' : '—', willRead);
  showStockReading(willRead);
  resetPosRecentSales();
  // This comes last because, with automatic reading off, the prompt to tap has to replace the
  // reading state set above.
  syncPosProductSalesPolicy();
}

function showStockReading(isReading: boolean): void {
  const stock = $('#posEditorStock');
  stock?.classList.toggle('loading', isReading);
  // The stock is emptied only when a read is expected; otherwise the text already there stays.
  if (isReading) stock?.replaceChildren();
}

export function startProductSales(): void {
  provide({ loadPosSales, resetPosSales, posRecentSalesOrderScope });
}
