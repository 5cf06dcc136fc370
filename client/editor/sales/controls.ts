/*
 * Connects the range menu, the date fields and the figures themselves to `services.loadPosSales`.
 * A press on a figure goes through `requestPosSalesManually`, which shares one pending read
 * through `state.posSalesManualRequest`; a chosen range calls the loader directly. Changes of the
 * automatic-reading setting arrive as window events and start a read only when they switch it back
 * on.
 */
import { salesRangeKeys } from '../../../contract/editor';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { shopToday } from '../../ui/dates/buenos-aires-time';
import { addDays } from '../../ui/dates/values';
import { showSelectedCard, tellSalesStatus } from '../sales-figures/figures';
import {
  currentPosEditorBarcode,
  isEditingExistingProduct,
  isPhoneDraft,
  posRecentSalesOrderScope,
} from '../shown-product';
import { salesPolicyKey, syncPosProductSalesPolicy } from './policy';

/** What the user can ask of the sales figures. */

const policyChange = 'varno-product-sales-query-change';

const startDate = (): HTMLInputElement | null => $('#posSalesStartDate');
const endDate = (): HTMLInputElement | null => $('#posSalesEndDate');

/** Both figures come with one read; asking again for the same product joins it. */
async function requestPosSalesManually(): Promise<boolean> {
  if (!isEditingExistingProduct()) return false;
  if (isPhoneDraft()) {
    tellSalesStatus('现在显示的是手机里的草稿，连上商品数据库后才能查询销量');
    return false;
  }
  const barcode = currentPosEditorBarcode();
  // Barcode, order scope and load token together identify the product as it is loaded now. When
  // one of them changes, the pending read can no longer be joined and `isCurrent` turns false.
  const keyNow = (): string =>
    JSON.stringify([currentPosEditorBarcode(), posRecentSalesOrderScope(), state.posProductLoadToken]);
  const key = keyNow();
  const underWay = state.posSalesManualRequest;
  if (underWay?.key === key) return underWay.promise;
  const isCurrent = (): boolean => isEditingExistingProduct() && keyNow() === key;
  const request = { key, promise: services.loadPosSales(barcode, { manual: true, isCurrent }) };
  state.posSalesManualRequest = request;
  try {
    return await request.promise;
  } finally {
    // Cleared only if it is still this request: a later one may have taken the slot meanwhile, and
    // clearing that would let a duplicate read start.
    if (state.posSalesManualRequest === request) state.posSalesManualRequest = null;
  }
}

function followPolicy(): void {
  // Must be read before the sync, which overwrites the same state. Only the step from off to on
  // loads sales; an event that leaves the setting as it was ends here.
  const wasManual = state.posSalesAutomatic === false;
  const isAutomatic = syncPosProductSalesPolicy();
  if (!wasManual || !isAutomatic) return;
  tellSalesStatus('');
  if (isEditingExistingProduct() && !isPhoneDraft()) void services.loadPosSales(currentPosEditorBarcode());
}

function bindPosProductSalesPolicy(): void {
  // The flag lives in the shared state, so a second start adds no second set of listeners and one
  // press stays one request.
  if (state.posSalesPolicyBound) return;
  state.posSalesPolicyBound = true;
  const panel = $('#posSalesPanel');
  const isFigure = ({ target }: Event): boolean =>
    target instanceof Element && target.closest('[data-pos-sales-manual-query]') !== null;
  panel?.addEventListener('click', (event) => {
    if (isFigure(event)) void requestPosSalesManually();
  });
  panel?.addEventListener('keydown', (event) => {
    if (!isFigure(event) || !['Enter', ' '].includes(event.key)) return;
    // Keeps the space bar from scrolling the page.
    event.preventDefault();
    void requestPosSalesManually();
  });
  window.addEventListener(policyChange, followPolicy);
  // The browser sends `storage` only to other documents, so a change in this window needs the
  // custom event above. A null key means the whole storage was cleared, the setting included.
  window.addEventListener('storage', ({ key }) => {
    if (key === salesPolicyKey || key === null) followPolicy();
  });
}

function chooseRange(value: string): void {
  $('#posSalesCustom')?.classList.toggle('hidden', value !== 'custom');
  // An unknown or empty value finds no key and counts as no choice: the card is hidden and no
  // dates are proposed. "custom" also hides the card, until the query button is pressed.
  const rangeKey = salesRangeKeys.find((key) => key === value);
  if (!rangeKey || rangeKey === 'custom') {
    showSelectedCard(false);
    if (rangeKey) proposeDates();
    return;
  }
  void services.loadPosSales(currentPosEditorBarcode(), { rangeKey, showSelected: true, manual: true });
}

/** In the shop's days: a phone on another clock would have its own proposal refused. */
function proposeDates(): void {
  const today = shopToday();
  const [start, end] = [startDate(), endDate()];
  // With today at 2024-03-30 this proposes 2024-03-01, thirty days with both ends counted. A date
  // that is already filled in is kept.
  if (start && !start.value) start.value = addDays(today, -29);
  if (end && !end.value) end.value = today;
}

function queryCustomRange(): void {
  const [start, end] = [startDate()?.value, endDate()?.value];
  if (!start || !end) {
    tellSalesStatus('请选择开始日期和结束日期');
    return;
  }
  void services.loadPosSales(currentPosEditorBarcode(), {
    rangeKey: 'custom',
    startDate: start,
    endDate: end,
    showSelected: true,
    manual: true,
  });
}

export function startProductSalesControls(): void {
  bindPosProductSalesPolicy();
  const range = $<HTMLSelectElement>('#posSalesRange');
  range?.addEventListener('change', () => chooseRange(range.value));
  $('#queryPosSales')?.addEventListener('click', queryCustomRange);
}
