/*
 * Holds the purchases and the other additions and deductions of one settlement in the page's
 * fields, which are read anew each time instead of being mirrored in variables. Purchases are
 * drawn as table rows and read back from them; an edit refreshes the deduction of its row and then
 * the summary of the closed block. The discount that new rows begin with, and whether discounts
 * count, come from the rules form. The panel must be in the document before `startPurchases`
 * attaches its listeners.
 */
import type { PayrollPurchase } from '../../../contract/payroll-settlement';
import { $, html, setHtml } from '../../core/dom';
import { count, money } from '../../ui/numbers/amounts';
import { amountInField } from '../rules/typed-numbers';
import { clampNumber, payrollNumber, sum } from '../settlement/numbers';
import { purchaseDeduction } from '../settlement/purchases';

/** What somebody took home from the shop, and what else is added to the wage or taken from it. */

const newPurchase: Partial<PayrollPurchase> = {};

/**
 * Rows repeat the same `data-purchase` names, so a row has to be passed as `root` to read its own
 * field; ids are looked up in the whole document.
 */
const numberIn = (selector: string, root: ParentNode = document): number =>
  payrollNumber(root.querySelector<HTMLInputElement>(selector)?.value);

const purchaseRows = (): HTMLTableRowElement[] => [
  ...document.querySelectorAll<HTMLTableRowElement>('#payrollPurchaseBody > tr'),
];

/**
 * Blank rows are included: a freshly drawn form gives one purchase with no name and an amount of
 * 0.
 */
export const readPurchaseRows = (): PayrollPurchase[] => purchaseRows().map(readPurchase);

/**
 * The discount is bounded here and not in the field, so a typed 150 stays visible but counts as
 * 100.
 */
function readPurchase(row: HTMLTableRowElement): PayrollPurchase {
  return {
    name: row.querySelector<HTMLInputElement>('[data-purchase="name"]')?.value ?? '',
    amount: numberIn('[data-purchase="amount"]', row),
    discount: clampNumber(numberIn('[data-purchase="discount"]', row), 0, 100),
  };
}

/**
 * Replaces whatever rows there are. An empty list still leaves one blank row to write in.
 */
export function renderPurchaseRows(purchases: readonly Partial<PayrollPurchase>[] = []): void {
  $('#payrollPurchaseBody')?.replaceChildren();
  for (const purchase of purchases.length ? purchases : [newPurchase]) addPurchaseRow(purchase);
}

/**
 * `discount` has no default on purpose: left out, it becomes the usual one of the rules form,
 * while an explicit 0 passes `??` and stays 0.
 */
function addPurchaseRow({ name = '', amount = 0, discount }: Partial<PayrollPurchase> = newPurchase): void {
  const row = document.createElement('tr');
  setHtml(
    row,
    html`<td data-label="商品"><input data-purchase="name" maxlength="120" autocomplete="off" aria-label="商品" placeholder="商品或物资" value="${name}"></td>
    <td data-label="原价"><input data-purchase="amount" inputmode="decimal" autocomplete="off" aria-label="原价" data-payroll-typed="amount" value="${amountInField(payrollNumber(amount))}"></td>
    <td data-label="折扣"><input data-purchase="discount" inputmode="decimal" autocomplete="off" aria-label="折扣（%）" data-payroll-typed="percent" value="${discount ?? numberIn('#payrollPurchaseDiscount')}"><i class="unit">%</i></td>
    <td data-label="扣款"><output></output></td>
    <td><button class="key bare close-sign" type="button" aria-label="删除这一行">×</button></td>`,
  );
  // The row must be in the table before its deduction is shown, because the summary counts only
  // rows found in the document.
  $('#payrollPurchaseBody')?.append(row);
  showDeduction(row);
}

/**
 * Reads both the row and the rules' tick box at the time of the call. With discounts on, 10,000 at
 * 10 % gives 9,000.
 */
function deductionOf(row: HTMLTableRowElement): number {
  const mayDiscount = $<HTMLInputElement>('#payrollPurchaseDiscountEnabled')?.checked;
  return purchaseDeduction(readPurchase(row), mayDiscount);
}

function showDeduction(row: HTMLTableRowElement): void {
  const output = row.querySelector('output');
  if (output) output.textContent = money(deductionOf(row));
  showGist();
}

/** The block is closed most of the time: what it adds and takes away must be seen all the same. */
function showGist(): void {
  const gist = $('#payrollPurchaseGist');
  // Rows without an amount don't count, so the blank row of a new form leaves the summary empty.
  const bought = purchaseRows().filter((row) => readPurchase(row).amount > 0);
  const [bonus, deduction] = [numberIn('#payrollOtherBonus'), numberIn('#payrollOtherDeduction')];
  // A part whose count or amount is 0 becomes 0 through `&&` and is dropped by `filter(Boolean)`,
  // so no stray separators remain.
  const parts = [
    bought.length && `购物 ${count(bought.length)} 项 −${money(sum(bought, deductionOf))}`,
    bonus && `奖金 +${money(bonus)}`,
    deduction && `扣款 −${money(deduction)}`,
  ];
  if (gist) gist.textContent = parts.filter(Boolean).join(' · ');
}

/** What else belongs to one settlement alone. */
interface OtherItems {
  readonly otherBonus: number;
  readonly otherDeduction: number;
  readonly note: string;
}

export const readOtherItems = (): OtherItems => ({
  otherBonus: numberIn('#payrollOtherBonus'),
  otherDeduction: numberIn('#payrollOtherDeduction'),
  note: $<HTMLInputElement>('#payrollReceiptNote')?.value.trim() ?? '',
});

/**
 * What is left out is reset, not kept: a call without arguments puts both amounts back to 0 and
 * empties the note.
 */
export function applyOtherItems({ otherBonus = 0, otherDeduction = 0, note = '' }: Partial<OtherItems> = {}): void {
  // The keys are the ids of the fields they fill.
  const values = {
    payrollOtherBonus: amountInField(otherBonus),
    payrollOtherDeduction: amountInField(otherDeduction),
    payrollReceiptNote: note,
  };
  for (const [id, value] of Object.entries(values)) {
    const field = $<HTMLInputElement>(`#${id}`);
    if (field) field.value = value;
  }
  // Setting `value` from code fires no `input` event, so the summary has to be refreshed by hand.
  showGist();
}

/**
 * To be called once for each panel put on the page; a second call would add two rows per click.
 */
export function startPurchases(): void {
  $('#addPayrollPurchase')?.addEventListener('click', () => {
    addPurchaseRow();
    purchaseRows().at(-1)?.querySelector('input')?.focus();
  });
  // Listening on the table body also covers rows that are added later.
  $('#payrollPurchaseBody')?.addEventListener('click', ({ target }) => {
    // The row goes first, so that the summary no longer counts it.
    if (target instanceof Element && target.closest('button')) target.closest('tr')?.remove();
    showGist();
  });
  // The typing formatter runs earlier, in the capture phase on the document, so the values read
  // here are already in form. Either branch ends in `showGist`.
  $('.payroll-purchases')?.addEventListener('input', ({ target }) => {
    const row = target instanceof Element ? target.closest('tr') : null;
    if (row) showDeduction(row);
    else showGist();
  });
}
