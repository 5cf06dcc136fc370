import type { RegisterOption, SalesDocuments } from '../../../contract/sales';
import { $ } from '../../core/dom';
import { answersHold } from '../../core/sessions/product-place';
import { detailExtras, forgetDetailExtras } from '../detail-fields/kept';
import { clearStockChanges, isStockShown } from '../details-loading/stock-changes';
import { salesScope } from '../session/scope';
import { nameRegisters } from './list';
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

/** Under which access the details were last entered, and whose they were; empty before. */
let entered = { guard: '', scope: '' };
/** Under which the people are known, or on their way. */
let askedUnder = '';

/** Another access may show less of the products. */
function forgetProducts(): void {
  if (isStockShown()) clearStockChanges('请输入或扫描商品后重新查询');
  shown.products.clear();
  dropReturnPoint();
  forgetDetailExtras();
}

/** Another shop has others. */
function forgetPeople(): void {
  shown.registers.clear();
  const cashiers = cashierSelect();
  cashiers?.replaceChildren(new Option(everyCashier, ''));
  if (cashiers) cashiers.disabled = true;
  registerSelect()?.replaceChildren(new Option(everyRegister, ''));
  window.VarnoDocumentQuery?.syncDetailPeople();
  window.VarnoDocumentQuery?.resetPeople();
}

export function enterDetails(): void {
  const present = { guard: detailsGuard(), scope: salesScope() };
  if (present.guard !== entered.guard) forgetProducts();
  if (!answersHold(entered.scope, present.scope)) forgetPeople();
  entered = present;
  window.VarnoDetailSearch?.render(detailExtras().searchMethods);
  askedUnder = '';
  void offerPeople();
}

/** Asks who can be chosen, unless that is known. Without an answer the lists offer what they offered before. */
export async function offerPeople(): Promise<void> {
  const control = window.VarnoSalesDetailsControl;
  const guard = detailsGuard();
  if (!control || guard === askedUnder) return;
  askedUnder = guard;
  const scope = salesScope();
  const people = await control.readPeople().catch(() => null);
  if (askedUnder !== guard) return;
  if (detailsGuard() !== guard) {
    // A page that has just opened finds its way to the shop while it reads: what was chosen there stays.
    if (!answersHold(scope, salesScope())) return enterDetails();
    entered = { guard: detailsGuard(), scope: salesScope() };
    return offerPeople();
  }
  if (!people) {
    // The next list asks again.
    askedUnder = '';
    return;
  }
  setDetailPeople(people);
  nameRegisters();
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
