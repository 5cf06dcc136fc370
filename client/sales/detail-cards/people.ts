import type { RegisterOption, SalesDocuments } from '../../../contract/sales';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { detailExtras, forgetDetailExtras } from '../detail-fields/kept';
import { clearStockChanges, isStockShown } from '../details-loading/stock-changes';
import { redrawCards } from './list';
import { detailsGuard, shown } from './shown';
import { dropReturnPoint } from './way-back';

/** Whose sales the details are about: one register or one cashier. */

const everyRegister = '全部收银台';
const everyCashier = '全部收银员';
const registerSelect = (): HTMLSelectElement | null => $<HTMLSelectElement>('#salesDetailsRegister');
const cashierSelect = (): HTMLSelectElement | null => $<HTMLSelectElement>('#salesDetailsOperator');

type People = Partial<SalesDocuments>;

const isOffered = ({ code, name, checkout_permitted, selectable }: RegisterOption): boolean =>
  checkout_permitted === true && selectable !== false && Boolean(code) && Boolean(name?.trim());

function registerLabel({ code, name }: RegisterOption): string {
  const label = name.trim();
  const saysCode = label === code || `${label} `.startsWith(`收银台 ${code} `);
  return saysCode ? label : `${label} · ${code}`;
}

function showRegisters({ register_options = [], register_roster_verified }: People): void {
  const select = registerSelect();
  if (!select || register_roster_verified !== true) return;
  const before = select.value;
  shown.registers = new Map(
    register_options.filter(isOffered).map((option) => [String(option.code), registerLabel(option)]),
  );
  const options = [...shown.registers].map(([code, label]) => new Option(label, code));
  select.replaceChildren(new Option(everyRegister, ''), ...options);
  select.value = shown.registers.has(before) ? before : '';
}

/** Whoever left can still be chosen, for what he sold. */
function showCashiers({ operators, operator_labels = {}, operator_roster_available }: People): void {
  const select = cashierSelect();
  if (!select || !Array.isArray(operators) || operator_roster_available !== true) return;
  const { value: before, selectedOptions } = select;
  const name = selectedOptions[0]?.text.replace(/（历史）$/, '') || '收银员';
  const listed = operators.filter((code) => operator_labels[code]);
  const options = listed.map((code) => new Option(operator_labels[code], code));
  if (before && !listed.includes(before)) options.push(new Option(`${name}（历史）`, before));
  select.replaceChildren(new Option(everyCashier, ''), ...options);
  select.value = before;
  select.disabled = false;
}

export function setDetailPeople(people: People): void {
  showRegisters(people);
  showCashiers(people);
  window.VarnoDocumentQuery?.syncDetailPeople();
}

let enteredUnder = '';

/** Another account, shop or access: nothing of the last one stays. */
function forgetOthers(): void {
  if (isStockShown()) clearStockChanges('请输入或扫描商品后重新查询');
  shown.registers.clear();
  shown.products.clear();
  dropReturnPoint();
  forgetDetailExtras();
  const cashiers = cashierSelect();
  cashiers?.replaceChildren(new Option(everyCashier, ''));
  if (cashiers) cashiers.disabled = true;
  registerSelect()?.replaceChildren(new Option(everyRegister, ''));
  window.VarnoDocumentQuery?.syncDetailPeople();
}

export async function enterDetails(): Promise<void> {
  const control = window.VarnoSalesDetailsControl;
  if (control && control.guard() !== enteredUnder) {
    forgetOthers();
    // Whoever comes here for the first time may have chosen people for the receipts already.
    if (enteredUnder) window.VarnoDocumentQuery?.resetPeople();
    enteredUnder = control.guard();
  }
  window.VarnoDetailSearch?.render(detailExtras().searchMethods);
  const isCurrent = holdCurrent(detailsGuard);
  // Without them the lists offer what they offered before.
  const people = await control?.readPeople().catch(() => null);
  if (!people || !isCurrent()) return;
  setDetailPeople(people);
  if (!shown.isReceipt) redrawCards();
}

/** A register and a cashier exclude each other. */
export function startPeople(): void {
  $('#salesDetailsPeopleRow')?.addEventListener('change', ({ target }) => {
    const [registers, cashiers] = [registerSelect(), cashierSelect()];
    if (target === registers && cashiers) cashiers.value = '';
    if (target === cashiers && registers) registers.value = '';
    void window.VarnoSalesDetailsControl?.query(1);
  });
}
