/*
 * Reads the sales figures of the product in the editor and shows them. Each read takes a new
 * number and an abort controller in the shared state; after its answer it checks that it is still
 * the latest, that its product is still shown and that the figures are still wanted, and only then
 * renders or tells a failure. A change of account or shop during the read leads to one repetition.
 * Resetting for another product raises the same number, which silences reads under way.
 */
import { editorPaths, type ProductSales, productParts } from '../../contract/editor';
import { connectionErrorText } from '../core/connection-errors';
import { holdCurrent } from '../core/current';
import { $ } from '../core/dom';
import { isAndroidInquiryClient } from '../core/host-mode';
import { provide, services } from '../core/services';
import { state } from '../core/state';
import { isEditorOpen } from './editor-keys-page';
import { settle } from './open-product-reads';
import {
  forgetChosenRange,
  hasUsualQuantities,
  posSalesMaxDate,
  promptWord,
  type RangeFigures,
  setPosSalesReadState,
  showFailed,
  showReading,
  showSelectedCard,
  showSelectedQuantity,
  showUsualQuantities,
  tellSalesStatus,
} from './product-sales-figures';
import { posProductSalesEnabled, salesWaitForUser, syncPosProductSalesPolicy } from './product-sales-policy';
import { resetPosRecentSales } from './recent-sales-panel';
import type { PosSalesOptions } from './services';
import { currentPosEditorBarcode, holdsExistingProduct, isPhoneDraft, posRecentSalesOrderScope } from './shown-product';

/** How much of the product was sold: today, in thirty days and in a range that the user chooses. */

const phoneLimit = 12_000;
/**
 * One shared object, recognised by identity, so that the time limit can be told from other aborts.
 */
const timedOut = new Error('超过 12 秒没有结果，请再查一次');

async function loadPosSales(barcode: string, options: PosSalesOptions = {}): Promise<boolean> {
  const { rangeKey, endDate = '', showSelected = false, isCurrent: isWanted = () => true, manual = false } = options;
  if (!manual && salesWaitForUser()) return false;
  // The days are compared as text, which needs both in the same form with the year first.
  if (rangeKey === 'custom' && endDate > posSalesMaxDate()) {
    tellSalesStatus('结束日期不能晚于今天，请重新选择');
    return false;
  }

  state.posSalesController?.abort();
  const controller = new AbortController();
  state.posSalesController = controller;
  // The number goes up before isLatest is made, so that isLatest stands for this read and fails as
  // soon as another begins.
  state.posSalesRequestId += 1;
  const isLatest = holdCurrent(() => state.posSalesRequestId);
  const isSameScope = holdCurrent(posRecentSalesOrderScope);
  // A read that the user asked for stays valid while automatic reading is switched off.
  const isCurrent = (): boolean =>
    isLatest() && currentPosEditorBarcode() === barcode && isWanted() && (manual || posProductSalesEnabled());
  tellSalesStatus('');

  const onPhone = isAndroidInquiryClient();
  // The phone reads a further range without touching the figures that are there.
  const selectedOnly = onPhone && showSelected && state.posSalesLoadedBarcode === barcode;
  const figures = { always: !selectedOnly, selected: showSelected };
  if (onPhone) {
    showReading(figures);
    if (showSelected) showSelectedCard(true);
  }

  const reading = services.api<ProductSales>(salesPath(barcode, options), {
    preserveDatabaseSessionOnForbidden: true,
    signal: controller.signal,
    transientRetry: !onPhone,
    editorSalesMetadataOverlap: options.metadataOverlap ?? false,
  });
  // A failure arrives as an outcome instead of being thrown, so the checks below run for it too.
  const outcome = await settle(onPhone ? withinPhoneLimit(reading, controller) : reading);
  // A newer read may have put its own controller here, which must stay so that it can still be
  // aborted.
  if (state.posSalesController === controller) state.posSalesController = null;
  if (!isCurrent()) {
    // Only the latest read takes back its waiting signs; an overtaken one would wipe those of its
    // successor.
    if (onPhone && isLatest()) showUnread(figures);
    return false;
  }
  // This comes before the error check, so a read that failed because the access changed is
  // repeated as well.
  if (!isSameScope()) return readInNewScope(barcode, options, onPhone ? figures : null);
  if ('error' in outcome) {
    // An aborted read ends silently, except when the time limit aborted it: the user is told of
    // that.
    if (controller.signal.aborted && outcome.error !== timedOut) return false;
    tellFailure(barcode, outcome.error, selectedOnly, onPhone ? figures : null);
    if (options.throwOnError) throw outcome.error;
    return false;
  }
  renderPosSales(outcome.value, { showSelected, selectedOnly, manual });
  // A read of a further range alone leaves this mark as it is, since the usual figures weren't
  // renewed.
  if (!selectedOnly) state.posSalesLoadedBarcode = barcode;
  return true;
}

function salesPath(barcode: string, { rangeKey = '30', startDate, endDate }: PosSalesOptions): string {
  // Without options the query is range_key=30. The barcode is encoded so that a slash in it can't
  // change the path.
  const query = new URLSearchParams({ range_key: rangeKey });
  if (startDate) query.set('start_date', startDate);
  if (endDate) query.set('end_date', endDate);
  return `${editorPaths.product}${encodeURIComponent(barcode)}${productParts.sales}?${query}`;
}

/** A request may still be waiting for a connection, where its signal isn't heard. */
function withinPhoneLimit<T>(reading: Promise<T>, controller: AbortController): Promise<T> {
  // The first result counts: after 12 seconds the promise rejects even if the read never ends, and
  // the rejection that the abort may cause changes nothing any more.
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      reject(timedOut);
      controller.abort();
    }, phoneLimit);
    reading.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** The access may have been renewed by the read itself: it is repeated once. */
async function readInNewScope(
  barcode: string,
  options: PosSalesOptions,
  reading: RangeFigures | null,
): Promise<boolean> {
  if (!isEditorOpen()) return false;
  if (options.retryOnScopeChange === false) {
    if (reading) showFailed(reading);
    tellSalesStatus('账号、门店或数据库刚刚变化，请重新查询销量');
    return false;
  }
  // The second read carries retryOnScopeChange as false, so another change of scope ends in the
  // message above instead of a loop.
  return services.loadPosSales(barcode, { ...options, metadataOverlap: false, retryOnScopeChange: false });
}

function tellFailure(barcode: string, error: unknown, selectedOnly: boolean, reading: RangeFigures | null): void {
  // Usual figures already read for this same product stay visible after a failed renewal, with a
  // note that they are the earlier ones.
  const keepsEarlier = state.posSalesLoadedBarcode === barcode && hasUsualQuantities();
  if (reading && (selectedOnly || !keepsEarlier)) showFailed(reading);
  if (keepsEarlier && !selectedOnly) tellSalesStatus('销量没有更新，显示的是刚才读到的数字');
  else tellSalesStatus(error === timedOut ? timedOut.message : `销量没有读到：${connectionErrorText(error)}`);
}

/** The user can ask again: nothing else ends the waiting of a read that nobody wanted any more. */
function showUnread({ always, selected }: RangeFigures): void {
  if (always) setPosSalesReadState(posProductSalesEnabled() ? '—' : promptWord);
  if (selected) setPosSalesReadState('—', false, true);
}

interface RenderOptions {
  showSelected?: boolean;
  selectedOnly?: boolean;
  manual?: boolean;
}

function renderPosSales(reply: ProductSales, options: RenderOptions = {}): void {
  const { showSelected = false, selectedOnly = false, manual = false } = options;
  // Asked again after the read, because the answer may have changed since it began.
  if (!manual && salesWaitForUser()) return;
  const { today, last_30_days, selected } = reply;
  if (!selectedOnly) showUsualQuantities(today?.quantity, last_30_days?.quantity);
  showSelectedCard(showSelected);
  if (showSelected) showSelectedQuantity(selected?.label, selected?.quantity);
  else setPosSalesReadState('—', false, true);
  tellSalesStatus('');
}

/** For a product that has just taken the editor. */
function resetPosSales(): void {
  // The new number makes the reply of a read under way outdated, even if the abort comes too late
  // to stop it.
  state.posSalesRequestId += 1;
  state.posSalesController?.abort();
  Object.assign(state, { posSalesController: null, posSalesManualRequest: null, posSalesLoadedBarcode: null });
  forgetChosenRange();
  tellSalesStatus('');
  // Waiting is shown just for an existing product on the phone that is no draft; otherwise a dash
  // stands there at once.
  const willRead = isAndroidInquiryClient() && holdsExistingProduct() && !isPhoneDraft();
  setPosSalesReadState(willRead ? '' : '—', willRead);
  showStockReading(willRead);
  resetPosRecentSales();
  syncPosProductSalesPolicy();
}

function showStockReading(isReading: boolean): void {
  const stock = $('#posEditorStock');
  stock?.classList.toggle('loading', isReading);
  if (isReading) stock?.replaceChildren();
}

export function startProductSales(): void {
  provide({ loadPosSales, resetPosSales, posRecentSalesOrderScope });
}
