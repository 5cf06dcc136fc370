/*
 * Turns one previewed product into markup. batchFieldChanges pairs each field's present value with
 * its coming one, numberWidths measures these pairs over all products, and previewProduct then
 * writes the rows together with the rounding, warnings and errors. The measuring has to lie
 * between the other two steps, because the columns are shared by the whole list.
 */
import type { BatchIssue, BatchPriceRule } from '../../../contract/catalog';
import { html, type Markup } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { batchFieldLabels, batchFieldsAsShown, isBatchField } from '../batch-changes-choices/dialog-fields';
import type { PreviewedProduct } from '../batch-changes-state/workspace';
import { batchMoneyText, batchPreviewValue, type ShownValue } from './values';

/** One product of the preview: its fields with what they hold now and will hold, and what there is to say about it. */

/** The new carton size was typed for exactly this: it needs no second look. */
const knownWarning = '原箱规缺失或无效，将用明确填写的新箱规按整箱价格换算';

interface FieldChange {
  key: string;
  isChanged: boolean;
  before: ShownValue;
  after: ShownValue;
  /** As they are stored. */
  raw: readonly [before: unknown, after: unknown];
}

/**
 * The product's original fields were merged into the item, so its present values can be read from
 * it by name.
 */
const valueNow = (item: PreviewedProduct, key: string): unknown => {
  const record: Readonly<Record<string, unknown>> = { ...item };
  return record[key];
};

/** The fields to show with their new values. Whether a product has a cost can always be seen. */
function batchPreviewFields(item: PreviewedProduct): [key: string, value: unknown][] {
  const values = new Map(Object.entries(item.preview_values));
  for (const key of ['carton_price', 'cost_price']) {
    // Added when the price is empty, zero or no number, and not yet among the fields. A cost of
    // 100 that doesn't change gets no row, while a missing one does.
    if (!values.has(key) && !Number(valueNow(item, key))) values.set(key, valueNow(item, key));
  }
  const order: readonly string[] = batchFieldsAsShown();
  // Fields the dialog doesn't know get the place after the last one; sorting is stable, so they
  // keep their order among themselves.
  const place = ([key]: [string, unknown]): number => (order.includes(key) ? order.indexOf(key) : order.length);
  return [...values].sort((one, other) => place(one) - place(other));
}

export function batchFieldChanges(item: PreviewedProduct): FieldChange[] {
  return batchPreviewFields(item).map(([key, next]) => {
    const now = valueNow(item, key);
    // A field may be listed without being changed; only its presence in item.changes decides that,
    // not a comparison of the two values.
    return {
      key,
      isChanged: key in item.changes,
      before: batchPreviewValue(item, key, now, false),
      after: batchPreviewValue(item, key, next, true),
      raw: [now, next],
    };
  });
}

interface NumberWidths {
  whole: number;
  fraction: number;
  column: number;
}

/**
 * Room for the space and a unit of two characters, kept free whether a number has a unit or not.
 */
const unitWidth = 3;

/** How many characters the longest numbers take, before the comma and from it on. */
export function numberWidths(values: readonly ShownValue[]): NumberWidths {
  const numbers = values.filter((value) => value.numeric);
  // With "150" and ",00" beside "90" and ",5" this gives whole 3, fraction 3 and column 3 + 3 + 3
  // = 9. The 1 and the 0 stand in when there are no numbers at all, for Math.max of nothing would
  // be -Infinity.
  const whole = Math.max(1, ...numbers.map((value) => value.whole.length));
  const fraction = Math.max(0, ...numbers.map((value) => value.fraction.length));
  return { whole, fraction, column: whole + fraction + unitWidth };
}

const shown = (value: ShownValue): Markup =>
  value.numeric
    ? html`<span class="batch-preview-number"><span>${value.whole}</span><span>${value.fraction}</span><span>${
        value.unit && ` ${value.unit}`
      }</span></span>`
    : html`${value.text}`;

/** The values say their units themselves, but for percentages. */
function labelOf(key: string): string {
  // Cuts a bracketed ending from the label, since the value shows its unit; a key ending in
  // _percent then gets （%） back. An unknown field is shown by its key.
  const label = isBatchField(key) ? batchFieldLabels[key].replace(/（.*）$/, '') : key;
  return key.endsWith('_percent') ? `${label}（%）` : label;
}

/** The heads of the two columns say it to the eye. */
const spoken = (word: string): Markup => html`<span class="visually-hidden">${word} </span>`;

function changeRow({ key, isChanged, before, after, raw }: FieldChange): Markup {
  const kind = isAndroidApp() ? 'batch-preview-compact' : 'batch-preview-change';
  // The stored retail price goes along as an attribute, apart from the formatted text; other
  // fields get none.
  const [old, next] = raw.map((value) => (key === 'retail_price' ? html` data-retail-price="${value}"` : null));
  // Only a real change is marked up as deleted and inserted. An unchanged field shows both values
  // in plain spans.
  const values = isChanged
    ? html`<del class="batch-preview-original" title="${before.text}"${old}>${spoken('原值')}${shown(before)}</del>
        <ins class="batch-preview-updated" title="${after.text}"${next}>${spoken('新值')}${shown(after)}</ins>`
    : html`<span${old}>${shown(before)}</span> <span${next}>${spoken('新值')}${shown(after)}</span>`;
  return html`<div class="batch-preview-row ${kind} ${!isChanged && 'batch-preview-unchanged'}" data-batch-preview-field="${key}"><b>${labelOf(key)}</b> ${values}</div>`;
}

function batchIssueText(issue: BatchIssue): string {
  // Uses || and not ??, so that an empty message falls back to the code, and an empty code or text
  // to the general request to check the product.
  return (typeof issue === 'string' ? issue : issue.message || issue.code) || '请核对商品信息';
}

function roundingLine(item: PreviewedProduct, { mode, retail_value }: BatchPriceRule): Markup | null {
  const { unrounded_retail: before, rounded_retail: after } = item;
  // A fixed price has no rounding line, nor has a rule without a retail value or a product for
  // which no unrounded price came.
  if (mode === 'fixed' || retail_value === null || before === undefined || before === null) return null;
  return html`<p class="batch-preview-rounding">取整前 ${batchMoneyText(before)} → 取整后 ${batchMoneyText(after)}</p>`;
}

export function previewProduct(item: PreviewedProduct, changes: readonly FieldChange[], rule: BatchPriceRule): Markup {
  const { name, barcode, updated_at: updatedAt, warnings, errors } = item;
  const rows = changes.map((change) => [changeRow(change), change.key === 'retail_price' && roundingLine(item, rule)]);
  // Compared after being turned into text, so the known warning is left out whether it came as a
  // string or as an object with a message.
  const told = warnings.map(batchIssueText).filter((text) => text !== knownWarning);
  return html`<article class="batch-preview-product">
    <header>
      <h3>${name || '未命名商品'}</h3>
      <span>${barcode}</span>
      ${updatedAt && html`<span>更新 ${window.VarnoUpdateTime?.format(updatedAt)}</span>`}
    </header>
    <div class="batch-preview-fields">
      ${rows}
      ${item.has_note && html`<p class="batch-preview-note">原来按美元进货；这次改成比索成本后，不再跟着美元汇率算。</p>`}
      ${told.map((text) => html`<p class="batch-preview-warning">${text}</p>`)}
      ${errors.map((issue) => html`<p class="batch-preview-error" role="alert">${batchIssueText(issue)}</p>`)}
    </div>
  </article>`;
}
