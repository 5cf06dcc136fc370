/*
 * Brings the price part of the edit dialog in line with the chosen method and the typed values.
 * One pass arranges the fields, sets signs, units and notes, and covers a purchase price that
 * follows from the other; a second works out the guidance prices from the typed cost. Both read
 * the inputs and the shared batch state afresh and write only to the page, never to a typed value,
 * so they can be run after any change and as often as needed.
 */
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { quantity } from '../../ui/numbers/amounts';
import {
  type BatchField,
  type BatchPriceField,
  batchFieldText,
  batchPriceFields,
  batchPriceInput,
} from '../batch-changes-choices/dialog-fields';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { batch } from '../batch-changes-state/workspace';
import { readBatchDecimal } from './decimals';
import { batchDerivedPrices } from './linked-prices';
import {
  type BatchPriceMethod,
  batchPriceMethod,
  followsOtherPrice,
  linkedPrice,
  roundingChoice,
  typedCost,
} from './price-rule';

/** What the prices' part of the dialog shows of the way in which they change. */

const notes: Readonly<Record<BatchPriceMethod, string>> = {
  fixed: '所选商品都改成这里填的价格。',
  percent: '每件商品按自己现在的价格涨跌：填 10 是涨 10%，填 -10 是降 10%。',
  amount: '在每件商品现在的价格上加减：填 50 是加 $ 50，填 -50 是减 $ 50。',
};

/** New prices are typed as a sum, from the carton to the shelf; a change of the present ones has no sum to show. */
type PriceLayout = 'fixed' | 'adjustment';
/**
 * The last two are shown sums rather than fields, found by another attribute and never sent.
 */
type ShownField = BatchField | 'after_tax' | 'suggested';

/** Which fields stand in which row, from the first. */
const rows: Readonly<Record<PriceLayout, Readonly<Record<string, readonly ShownField[]>>>> = {
  fixed: {
    carton: ['carton_price', 'carton_quantity'],
    cost: ['cost_price', 'total_fee_percent', 'after_tax'],
    sale: ['profit_percent', 'suggested', 'retail_price'],
  },
  adjustment: {
    prices: ['carton_price', 'cost_price', 'retail_price'],
    product: ['similar_code', 'specification', 'unit_code', 'carton_quantity'],
    fees: ['total_fee_percent', 'profit_percent'],
  },
};

/**
 * Moves the existing elements between rows instead of making new ones, so typed texts survive a
 * change of layout.
 */
function layOutPrices(layout: PriceLayout): void {
  const dialog = batchProductEditDialog();
  // This runs at each keystroke, and moving an element that holds the cursor would take the focus
  // from it, so nothing moves unless the layout changes.
  if (!dialog || dialog.dataset.priceLayout === layout) return;
  dialog.dataset.priceLayout = layout;
  for (const [row, parts] of Object.entries(rows[layout])) {
    const fields = parts.map((part) =>
      dialog.querySelector(`[data-batch-field="${part}"], [data-batch-told="${part}"]`),
    );
    // Appending in the order of the table sets the order on the screen, and with it the one Enter
    // follows. A part that the dialog doesn't have is left out.
    dialog.querySelector(`[data-batch-row="${row}"]`)?.append(...fields.filter((field) => field !== null));
  }
  for (const group of dialog.querySelectorAll<HTMLElement>('[data-batch-layout]')) {
    group.hidden = group.dataset.batchLayout !== layout;
  }
}

/** From here on a number may be longer than its field. */
const longText = 10;

const eachByItsCarton = '按各商品箱规换算';
const linkedNotes = {
  cost_price: (price: string) => `由整箱价除以箱规得出，成本价 ${price}；输入新值时改按成本价计算`,
  carton_price: (price: string) => `成本价乘以箱规，整箱价格 ${price}；输入新值时改按整箱价计算`,
};

/** The purchase price that follows from the other one covers its field until a new one is typed. */
function showFollowingPrice(key: BatchPriceField, input: HTMLInputElement): boolean {
  // The retail price never follows. A purchase price can follow without a known sum, as when the
  // carton quantity is empty or the method is amount; it is then covered by a note instead of a
  // number.
  const isFollowing = key !== 'retail_price' && followsOtherPrice(key);
  const price = isFollowing ? linkedPrice(key) : null;
  // With a carton at 100 and a quantity of 3, the cost field is covered by 33,3333.
  const text = price === null ? eachByItsCarton : quantity(price, { atMost: 4 });
  const box = input.closest('.batch-adjustment-value');
  box?.classList.toggle('is-following', isFollowing);
  box?.classList.toggle('is-linked', price !== null);
  const derived = box?.querySelector<HTMLElement>('.batch-linked-derived');
  if (derived) {
    derived.textContent = text;
    derived.hidden = !isFollowing;
    derived.toggleAttribute('data-computed-cost', price !== null);
  }
  // Tells the sum and its origin to screen readers; the empty text takes back an earlier
  // description.
  input.ariaDescription = price !== null && key !== 'retail_price' ? linkedNotes[key](text) : '';
  return price !== null;
}

function signBefore(text: string, method: BatchPriceMethod): string {
  // Under percent or amount, 10 gets a plus before it, while -10 and +10 already carry their sign
  // and an empty field gets none.
  return method === 'fixed' || !text || /^[+-]/.test(text) ? '' : '+';
}

function refreshPriceInput(key: BatchPriceField, method: BatchPriceMethod): void {
  const input = batchPriceInput(key);
  if (!input) return;
  const text = input.value.trim();
  // True only when a sum covers the field; the long draft further down then has to stay hidden.
  const isLinked = showFollowingPrice(key, input);
  // Only the phone's keyboard for texts has a minus.
  input.inputMode = method === 'fixed' ? 'decimal' : 'text';
  const section = input.closest('[data-batch-field]');
  section?.querySelector('.batch-adjustment-sign')?.replaceChildren(signBefore(text, method));
  const unit = section?.querySelector('.batch-adjustment-unit');
  unit?.replaceChildren(method === 'percent' ? '%' : '$');
  unit?.classList.toggle('is-percent', method === 'percent');
  const draft = section?.querySelector<HTMLElement>('.batch-draft-display');
  if (draft) {
    draft.textContent = text;
    // From ten characters on, as in 1234567,89, the whole text is shown apart.
    draft.hidden = isLinked || text.length < longText;
  }
}

export function refreshBatchRule(): void {
  const method = batchPriceMethod();
  const dialog = batchProductEditDialog();
  for (const key of dialog?.querySelectorAll<HTMLButtonElement>('[data-batch-price-method]') ?? []) {
    key.ariaPressed = String(key.dataset.batchPriceMethod === method);
    // The method buttons are locked here while a save is under way, as the click handler refuses
    // them then too.
    key.disabled = batch.saving;
  }
  // Comes before the inputs are refreshed; percent and amount share one layout, so going between
  // them moves nothing.
  layOutPrices(method === 'fixed' ? 'fixed' : 'adjustment');
  $('#batchPriceNote')?.replaceChildren(notes[method]);
  for (const key of batchPriceFields) refreshPriceInput(key, method);
  const rounding = roundingChoice();
  // Rounding applies only to a change of present prices, so a fixed price leaves it locked.
  if (rounding) rounding.disabled = method === 'fixed' || batch.saving;
}

/**
 * Null stands for empty or unreadable text. The field's limits aren't applied here; they are
 * checked when the request is read.
 */
function percentIn(key: 'total_fee_percent' | 'profit_percent'): number | null {
  const text = readBatchDecimal(batchFieldText(key));
  return text === null ? null : Number(text);
}

function priceText(price: number): string {
  if (!isAndroidApp()) return inquiry.formatMoney(price);
  // The host's own formatter goes first, with ours at two decimals when there is none or it
  // returns nothing.
  return window.VarnoArgentinaNumbers?.format(price) ?? quantity(price, { atMost: 2 });
}

function tell(id: string, price: number | null): void {
  const output = $(`#${id}`);
  output?.replaceChildren(price === null ? '—' : priceText(price));
  // Marks the dash, so that it can be told apart from a real price, including one of 0.
  output?.toggleAttribute('data-batch-empty', price === null);
}

/** What the typed cost comes to on the shelf, for guidance only. */
export function refreshBatchDerived(): void {
  const cost = typedCost();
  // A half-typed or negative cost shows no guidance instead of an error. Under percent and amount
  // there is no typed cost at all.
  const isKnown = cost !== null && cost >= 0;
  const { afterTax, suggested } = batchDerivedPrices(
    isKnown ? cost : null,
    percentIn('total_fee_percent'),
    percentIn('profit_percent'),
    isAndroidApp(),
  );
  tell('batchAfterTaxPrice', afterTax);
  tell('batchSuggestedPrice', suggested);
}
