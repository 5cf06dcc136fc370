/*
 * Sends the price and net content as they stand in the fields to the chosen store's preview
 * address, and writes the answer into the comparison line. A click starts it; the state in `shown`
 * decides whether it may start and whether its answer is still wanted when it arrives.
 */
import { editorPaths, type UnitPricePreview, type UnitPriceRequest } from '../../../contract/editor';
import { $, html, setHtml } from '../../core/dom';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { editorField } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { isNewProduct, showComparison, typedDetails } from './fields';
import { shown } from './shown';

/** The unit prices that the product's shelf label would carry. Nothing is saved or printed. */

const refusals: Record<string, string> = {
  missing_region: '请先在门店设置中确认价签适用地区。',
  invalid_net_quantity: '请填写大于 0 的净含量，并选择单位。',
};

/**
 * A status without a text of its own in refusals gets the general message, so a new status still
 * shows something.
 */
function showPreview({ status, items }: UnitPricePreview): void {
  if (status !== 'success') {
    showComparison(refusals[status] ?? '没有算出单位价格，请稍后再试。');
    return;
  }
  const lines = items.map(
    ({ rule_version, unit_price, denominator }) =>
      html`<span class="pos-unit-price">${rule_version.startsWith('CABA') ? 'CABA' : '全国'}：<b>${unit_price}</b> / ${denominator}</span>`,
  );
  setHtml($('#posNetComparisonResult'), html`${lines}`);
}

async function preview(): Promise<void> {
  const storeId = chosenStoreId();
  if (!storeId || !(shown.detail || isNewProduct())) {
    showComparison('商品资料还没有准备好，请稍后再试。');
    return;
  }
  const { generation, detail, isCurrent } = shown;
  // A new product has no detail, and the isCurrent of emptyDetails answers false, so without a
  // detail the generation alone decides.
  const isWanted = (): boolean => shown.generation === generation && (!detail || isCurrent());
  showComparison('正在计算单位价格…');
  const { netQuantity, netUnit } = typedDetails();
  // A price that can't be read is sent as empty text, not as "null" or "undefined".
  const request: UnitPriceRequest = {
    price: String(services.getPosMoneyNumber(editorField('retail_price')) ?? ''),
    net_quantity: netQuantity,
    net_unit: netUnit,
  };
  try {
    const path = `${editorPaths.stores}${encodeURIComponent(storeId)}/unit-price-preview`;
    const reply = await services.api<UnitPricePreview>(path, {
      method: 'POST',
      json: request,
      changesNothing: true,
    });
    if (isWanted()) showPreview(reply);
  } catch (error) {
    // Failures pass the same test as replies: an error about the last product must not appear
    // beside the next one.
    if (isWanted()) showComparison(`单位价格计算失败：${error instanceof Error ? error.message : String(error)}`);
  }
}

export function startUnitPrices(): void {
  $('#previewPosNetComparison')?.addEventListener('click', () => void preview());
}
