/*
 * Closes the open shift of a cashier from somebody else's page. openHandOver remembers whose shift
 * it is and opens the dialog; on submit, close checks the counted cash, posts it and returns the
 * sentence that the form's binding tells. bindHandOver has to come first, as without a dialog
 * nothing opens.
 */
import type { CashierRecord } from '../../../contract/cashier';
import { checkoutPaths, type ShiftClosing, type ShiftClosingReply } from '../../../contract/checkout';
import { $ } from '../../core/dom';
import { parseNumber } from '../../ui/numbers/argentine-numbers';
import { cashDifference } from '../../ui/numbers/cash-difference';
import { write } from '../requests';
import { bindFormDialog, type FormDialog } from './forms';
import { loadList, placeOf } from './list';

/** For a cashier who went home without counting: else nobody could work at that till. */

let closing: CashierRecord | null = null;
let dialog: FormDialog | null = null;

export function openHandOver(cashier: CashierRecord): void {
  if (!cashier.at_work) return;
  closing = cashier;
  $('#handOverTitle')?.replaceChildren(`替 ${cashier.name} 交班`);
  $('#handOverAbout')?.replaceChildren(`${placeOf(cashier.at_work)}。请先数清那个钱箱里的现金。`);
  dialog?.open({});
}

async function close({ value }: FormDialog): Promise<string> {
  const counted_cash = parseNumber(value('counted_cash'));
  // Kept for after the wait: the form may be open for another cashier by then, and `closing` with
  // it.
  const cashier = closing;
  if (!cashier?.at_work) throw new Error('这位收银员已经交班。');
  // Null is text that is no number. 0 passes, since an empty till is a proper count.
  if (counted_cash === null || counted_cash < 0) throw new Error('请填写实点的现金，没有现金填 0。');
  const path = `${checkoutPaths.shifts}/${encodeURIComponent(cashier.at_work.shift_id)}/close`;
  const body: ShiftClosing = { counted_cash, notes: value('notes') };
  const { shift } = await write<ShiftClosingReply>('POST', path, body);
  // Not waited for, so the shift is reported closed without the list's reading holding it up.
  void loadList();
  return `${cashier.name} 已交班，${cashDifference(shift.difference_cents)}。`;
}

export function bindHandOver(): void {
  dialog = bindFormDialog('handOverDialog', close);
}
