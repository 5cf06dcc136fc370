/*
 * Takes one set of cost, fee, profit and retail price for all chosen products and turns it into
 * the changes that the preview shows. Opening empties the fields, shows the dialog and reads the
 * products afresh; typing recalculates the two derived prices. Submitting checks the fields, asks
 * about a price below cost, puts the result into `state.batchPendingPriceChanges` and only then
 * changes dialogs. Reading and closing both raise `state.batchRetailEditorGeneration`, so an
 * answer that arrives after either is dropped.
 */
import type { PosProduct } from '../../../contract/editor';
import { type BatchReadReply, type BatchReadRequest, inquiryPaths } from '../../../contract/inquiry';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { afterTaxPrice, suggestedPrice, toTens } from '../../core/prices/from-cost';
import { afterTaxRounding } from '../../core/prices/host-rounding';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { BatchRetailChange } from '../services';
import {
  amountInRow,
  batchRetailEditorDialog,
  closeBatchRetailEditor,
  setBatchRetailStatus,
  showModally,
} from './dialogs';
import { howToChoose } from './mode';
import { showBatchRetailPreview } from './preview';
import { batchRetailChanges, isWithinLimits, type NumberLimits } from './rules';

/** Where the prices are typed that all chosen products get. */

const input = (name: string): HTMLInputElement | null => $(`#batchRetail${name}`);
const submitKey = (): HTMLButtonElement | null => $('#previewBatchRetailPrices');

const moneyInputs = ['CostPrice', 'SharedPrice'];
const percentInputs = ['TotalFeePercent', 'ProfitPercent'];
/**
 * Written by the calculator, never read back: collecting the changes works both values out again
 * from the checked numbers.
 */
const outputs = ['AfterTaxPrice', 'SuggestedPrice'];
/** In the order in which they are filled in. */
const typedInputs = ['CostPrice', 'TotalFeePercent', 'ProfitPercent', 'SharedPrice'];

/** Null for an empty field. */
function percentIn(field: HTMLInputElement | null): number | null {
  // Only blanks count as empty too, and so does a field that isn't on the page.
  return field?.value.trim() ? services.posEditorNumber(field.value) : null;
}

/**
 * Runs on each input in a typed field. The suggestion goes to its own output only; the shared
 * price stays what the user typed.
 */
function updateBatchRetailCalculatedPrices(): void {
  const afterTax = afterTaxPrice(
    services.getPosMoneyNumber(input('CostPrice')),
    percentIn(input('TotalFeePercent')),
    afterTaxRounding(),
  );
  services.setPosMoneyField(input('AfterTaxPrice'), afterTax);
  // Builds on the after-tax price just worked out, not on the text of its field.
  const suggested = suggestedPrice(afterTax, percentIn(input('ProfitPercent')), toTens);
  services.setPosMoneyField(input('SuggestedPrice'), suggested);
}

function resetBatchRetailCalculator(): void {
  // A form reset restores the defaults of the markup and leaves custom validity messages standing,
  // so the loop below empties each field and clears its message as well.
  $<HTMLFormElement>('#batchRetailEditorForm')?.reset();
  for (const name of [...moneyInputs, ...percentInputs, ...outputs]) {
    const field = input(name);
    if (field) field.value = '';
    field?.setCustomValidity('');
  }
}

function batchRetailProductRow({ barcode, name, retail_price }: PosProduct): Markup {
  const shownName = name || '未命名商品';
  return html`<tr><td class="name" title="${shownName}">${shownName}</td><td class="batch-retail-code">${barcode}</td><td class="price">${amountInRow(
    retail_price,
  )}</td></tr>`;
}

function renderBatchRetailEditorRows(): void {
  const { batchRetailProducts: products } = state;
  setHtml($('#batchRetailEditorRows'), html`${products.map(batchRetailProductRow)}`);
  $('#batchRetailEditorCount')?.replaceChildren(`所选商品 ${products.length} 件`);
}

/** The chosen products as the database has them now, in the order in which they were chosen. */
async function readChosenProducts(): Promise<PosProduct[]> {
  // A copy, because the selection can change while the answer is awaited. The check for missing
  // products and the final order must use the very list that was sent.
  const request: BatchReadRequest = { barcodes: [...state.batchSelectedBarcodes] };
  const reply = await services.api<Partial<BatchReadReply> | null>(inquiryPaths.batchRead, {
    method: 'POST',
    json: request,
    changesNothing: true,
  });
  if (!Array.isArray(reply?.items)) throw new Error('商品数据库的答复不完整，请关闭后再试。');
  // Keys are made strings, since a barcode that came as a number would not match the chosen
  // strings in a Map.
  const found = new Map(reply.items.map((product) => [String(product.barcode), product]));
  // One missing product fails the whole read: with three chosen and two found, the error names the
  // third and no shorter list gets into the editor.
  const missing = request.barcodes.filter((barcode) => !found.has(barcode));
  if (missing.length > 0) {
    throw new Error(`数据库里已经没有条码 ${missing.join('、')}，请关闭后重新选择商品。`);
  }
  // The order is that of the request, whatever order the reply has. After the check above the
  // empty fallback drops nothing.
  return request.barcodes.flatMap((barcode) => found.get(barcode) ?? []);
}

/** Names what somebody else has changed since the products were last read. */
function tellChanged(before: readonly PosProduct[], products: readonly PosProduct[]): string {
  const versions = new Map(before.map(({ barcode, updated_at }) => [barcode, updated_at]));
  // A product that wasn't there before is compared with itself and so counts as unchanged. On a
  // first opening the earlier list is empty, and nothing is reported.
  const changed = products.filter(({ barcode, updated_at }) => (versions.get(barcode) ?? updated_at) !== updated_at);
  const [first] = changed;
  if (!first) return '';
  // The count includes the product already named: with three changed, the first is named and the
  // text says 3.
  const others = changed.length > 1 ? `等 ${changed.length} 件商品` : '';
  return `“${first.name}”${others}刚在别处改过，这里已是最新价格，请核对后再预览。`;
}

async function readIntoEditor(): Promise<void> {
  // Kept before the read replaces the list; `tellChanged` compares the two.
  const before = state.batchRetailProducts;
  // Raised before it is held below, which makes a read still under way outdated and this one the
  // current one.
  state.batchRetailEditorGeneration += 1;
  const isSameEditor = holdCurrent(() => state.batchRetailEditorGeneration);
  const isCurrent = (): boolean =>
    isSameEditor() && state.batchRetailEditMode && batchRetailEditorDialog()?.open === true;
  const key = submitKey();
  // Enabled again only after a successful read. After a failure it stays disabled, so that no
  // preview is made from products that weren't read.
  if (key) key.disabled = true;
  setBatchRetailStatus('Editor', '正在读取所选商品的最新价格…');
  try {
    const products = await readChosenProducts();
    if (!isCurrent()) return;
    state.batchRetailProducts = products;
    renderBatchRetailEditorRows();
    setBatchRetailStatus('Editor', tellChanged(before, products));
    if (key) key.disabled = false;
    // Who has begun to type isn't interrupted.
    if (!document.activeElement?.matches('#batchRetailEditorForm input')) input('CostPrice')?.focus();
  } catch (error) {
    // A read that was overtaken, or whose dialog was closed, fails silently; its message would
    // land in an editor it doesn't belong to.
    if (!isCurrent()) return;
    setBatchRetailStatus('Editor', `商品没有读取成功：${connectionErrorText(error)}`, true);
    services.notice('所选商品没有读取成功，请关闭窗口后重试', true);
  }
}

export async function openBatchRetailEditor(): Promise<void> {
  const { batchRetailEditMode, batchSelectedBarcodes: chosen } = state;
  // The online check comes last because it shows a notice of its own, which would be out of place
  // when nothing is chosen.
  if (!batchRetailEditMode || chosen.size === 0 || !services.requireOnlinePriceChange()) return;
  if (!services.canUseSelectedDatabaseWrite()) {
    services.notice('现在不能修改这个数据库的价格，请检查连接和权限', true);
    return;
  }
  // Emptied so that rows of an earlier batch neither show nor count as the state before this read.
  state.batchRetailProducts = [];
  $('#batchRetailEditorRows')?.replaceChildren();
  $('#batchRetailEditorCount')?.replaceChildren(`所选商品 ${chosen.size} 件`);
  resetBatchRetailCalculator();
  // It has served its purpose, and would lie over the fields.
  window.VarnoSaveResultNotices?.dismiss(howToChoose);
  // Must come before the read: `readIntoEditor` drops its answer unless the dialog is open.
  showModally(batchRetailEditorDialog());
  await readIntoEditor();
}

/** Goes back to what was typed. After a save that failed the products may be others than those on screen. */
export async function reopenBatchRetailEditor({ readAgain }: { readAgain: boolean }): Promise<void> {
  // The fields aren't reset here, unlike on opening. The rows come from the products already held,
  // and a new read can then name those that differ.
  renderBatchRetailEditorRows();
  setBatchRetailStatus('Editor', '');
  showModally(batchRetailEditorDialog());
  if (readAgain) await readIntoEditor();
}

/** The number in the field; fails, and marks the field, when it is missing or out of bounds. */
function batchRetailRequiredNumber(field: HTMLInputElement | null, label: string, limits: NumberLimits = {}): number {
  const value = limits.moneyField ? services.getPosMoneyNumber(field) : percentIn(field);
  if (isWithinLimits(value, limits)) {
    // Takes away the mark of an earlier attempt; while it stands, the browser holds the field
    // invalid.
    field?.setCustomValidity('');
    return value;
  }
  const message = `请核对${label}`;
  // Amounts get the limits spelled out. For the percentages the label itself already carries the
  // allowed range.
  field?.setCustomValidity(limits.positive ? `请填写大于 0、不超过 999.999.999 的${label}` : message);
  field?.reportValidity();
  // Throwing ends the collecting at the first bad field, so a single field is reported at a time.
  throw new Error(message);
}

function collectBatchRetailPriceChanges(): BatchRetailChange[] {
  const amount = { moneyField: true, positive: true };
  const costPrice = batchRetailRequiredNumber(input('CostPrice'), '成本价', amount);
  const totalFeePercent = batchRetailRequiredNumber(input('TotalFeePercent'), '总费用，可以填 -100 到 1000', {
    minimum: -100,
  });
  const profitPercent = batchRetailRequiredNumber(input('ProfitPercent'), '利润，可以填 0 到 1000');
  const newPrice = batchRetailRequiredNumber(input('SharedPrice'), '新零售价', amount);
  // Worked out anew from the checked numbers, with the same rounding as the display.
  const afterTax = afterTaxPrice(costPrice, totalFeePercent, afterTaxRounding());
  // Leaves out products that already have all four values, so the list can be empty although every
  // field is valid.
  return batchRetailChanges(state.batchRetailProducts, {
    costPrice,
    totalFeePercent,
    profitPercent,
    newPrice,
    afterTaxPrice: afterTax ?? 0,
    suggestedPrice: suggestedPrice(afterTax, profitPercent, toTens) ?? 0,
  });
}

export async function previewBatchRetailPrices(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  let changes: BatchRetailChange[];
  try {
    changes = collectBatchRetailPriceChanges();
  } catch (error) {
    showFailure(error);
    return;
  }
  // Cost and new price are typed once for the whole batch, so the first change can stand for all
  // in the question about selling below cost.
  const [first] = changes;
  if (!first) {
    services.notice('所选商品已经是这些价格，没有需要修改的', true);
    return;
  }
  // Closing the editor while the question is open raises the generation, and the answer then
  // changes nothing.
  const isCurrent = holdCurrent(() => state.batchRetailEditorGeneration);
  const confirmed = await services.confirmPosRetailBelowCost(first.newPrice, first.costPrice);
  if (!isCurrent()) return;
  if (!confirmed) {
    setBatchRetailStatus('Editor', '零售价低于成本价，请调整后再预览。', true);
    return;
  }
  // Stored before the preview opens, because the preview draws from this state and is handed
  // nothing.
  state.batchPendingPriceChanges = changes;
  closeBatchRetailEditor();
  showBatchRetailPreview();
}

export function bindBatchRetailInputs(): void {
  for (const name of moneyInputs) {
    const field = input(name);
    // While being edited a field holds the plain number; on leaving it gets its formatting back.
    field?.addEventListener('focus', () => services.rawPosMoneyField(field));
    field?.addEventListener('blur', () => services.formatPosMoneyField(field));
  }
  for (const [index, name] of typedInputs.entries()) {
    const field = input(name);
    field?.addEventListener('input', () => {
      // Without this the message of a failed check would keep the field invalid after it was
      // corrected.
      field.setCustomValidity('');
      updateBatchRetailCalculatedPrices();
    });
    field?.addEventListener('keydown', (event) => goOnWithEnter(event, input(typedInputs[index + 1] ?? '')));
  }
}

/** From field to field; in the last one the form sends itself. A key held too long does nothing more. */
function goOnWithEnter(event: KeyboardEvent, next: HTMLInputElement | null): void {
  // An Enter that ends the composition of an input method belongs to the text, not to the form.
  if (event.key !== 'Enter' || event.isComposing) return;
  // Enter in a field would submit the form. That is left to happen only in the last field and on a
  // fresh press.
  if (next || event.repeat) event.preventDefault();
  if (event.repeat) return;
  next?.focus();
  // Selected, so that typing replaces the old value.
  next?.select();
}
