/*
 * Keeps the lists of cashiers and registers in step with the shop and with each reply.
 * loadingPeople runs when a scope is about to be read and clears everything if it is another shop;
 * setPeople then takes the reply for that scope, fills the lists and drops chosen registers that
 * are gone. Both write to the shared filters first and bring the selects, keys and dialogs up to
 * date from them.
 */
import type { RegisterOption, SalesDocuments } from '../../../contract/sales';
import { $ } from '../../core/dom';
import { answersHold } from '../../core/sessions/product-place';
import { closeChoiceDialog, redrawChoiceDialog } from './choice-dialog';
import { assertApplied } from './choices';
import {
  choose,
  fillSelect,
  filterControls,
  filterKey,
  filterSelect,
  filters,
  queryAgain,
  refreshFilterKeys,
  resetFilters,
} from './filters';
import { closePersonPicker, refreshPersonKeys } from './person-picker';

/** Who and which registers can be chosen comes with the receipts. Another shop has others. */

const { all: everyRegister } = filterControls.register;
const { all: everyCashier } = filterControls.operator;

export function loadingPeople(scope: string): void {
  if (filters.scope !== null && answersHold(filters.scope, scope)) {
    // The same shop under another scope string: lists and choices stay, but replies must now carry
    // the new string.
    filters.scope = scope;
    return;
  }
  Object.assign(filters, {
    scope,
    areListsSupported: null,
    cashiers: new Map(),
    registers: [],
    isRosterVerified: false,
  });
  fillSelect(filterSelect('register'), everyRegister, []);
  resetFilters();
  allowCashiers(false);
  for (const [name, all] of [
    ['Register', everyRegister],
    ['Operator', everyCashier],
  ] as const) {
    // fillComparison keeps the selected value, so the options are removed first; otherwise a
    // choice from the last shop would be carried over.
    comparisonSelect(name)?.replaceChildren();
    fillComparison(name, all, new Map());
  }
  closeChoiceDialog();
  closePersonPicker();
  refreshPersonKeys();
}

/** Throws when the server left out a filter that was asked for. */
export function setPeople(reply: SalesDocuments, scope: string): void {
  if (filters.scope !== null && scope !== filters.scope) return;
  const { operators = [], operator_labels: names, register_options = [], registers = [] } = reply;
  filters.areListsSupported = reply.multi_select === 1;
  // Comes before the lists are replaced, so a refused reply leaves the cashiers and registers as
  // they were.
  assertApplied(filters.choices, reply.applied_filters);
  const isRosterVerified = reply.register_roster_verified === true;
  Object.assign(filters, {
    scope,
    isRosterVerified,
    cashiers: new Map(operators.map((code) => [String(code), names?.[code] ?? String(code)])),
    registers: isRosterVerified ? register_options.filter(isListed) : [],
  });
  allowCashiers(reply.operator_filter_enabled === true);
  const offered = offeredRegisters();
  // Without a verified roster the comparison falls back to bare codes, while the filter itself
  // offers no register at all.
  fillComparison(
    'Register',
    everyRegister,
    isRosterVerified ? offered : new Map(registers.map((code) => [String(code), String(code)])),
  );
  fillComparison('Operator', everyCashier, filters.cashiers);
  refreshPersonKeys();
  // Has to precede the two calls below it, which read the options and choices that it changes.
  const hasLeft = offerRegisters(offered);
  refreshFilterKeys();
  redrawChoiceDialog();
  // What was read is about a register that can't be seen as chosen any more.
  if (hasLeft) queryAgain();
}

const isListed = ({ checkout_permitted, name }: RegisterOption): boolean =>
  checkout_permitted === true && typeof name === 'string' && name.trim() !== '';

/** The first name of a code counts. */
function offeredRegisters(): Map<string, string> {
  const offered = new Map<string, string>();
  for (const { code, name, selectable } of filters.registers) {
    if (code && selectable !== false && !offered.has(String(code))) offered.set(String(code), name);
  }
  return offered;
}

/** Answers whether a chosen one was among those that are gone. */
function offerRegisters(offered: ReadonlyMap<string, string>): boolean {
  const { register: chosen } = filters.choices;
  // With 3 and 1 chosen and only 1 offered, 1 is kept and the answer is true.
  const kept = chosen.filter((code) => offered.has(code));
  fillSelect(filterSelect('register'), everyRegister, offered);
  // Refilling the select lost its selection; this sets it again, even when nothing was dropped.
  choose('register', kept);
  return kept.length < chosen.length;
}

function allowCashiers(isAllowed: boolean): void {
  const key = filterKey('operator');
  if (key) Object.assign(key, { disabled: !isAllowed, title: isAllowed ? '' : '现在读不到收银员名单' });
}

const comparisonSelect = (name: 'Register' | 'Operator'): HTMLSelectElement | null =>
  $<HTMLSelectElement>(`#salesComparison${name}`);

/** Whoever is chosen stays, also when he is no longer listed. */
function fillComparison(name: 'Register' | 'Operator', all: string, names: ReadonlyMap<string, string>): void {
  const select = comparisonSelect(name);
  if (!select) return;
  // Read before fillSelect replaces the options, because value and name are gone afterwards.
  const { value, selectedOptions } = select;
  const offered = new Map(names);
  if (value && !offered.has(value)) offered.set(value, selectedOptions[0]?.text ?? value);
  fillSelect(select, all, offered);
  select.value = value;
  // A value that was kept counts as offered, so the select stays usable and the user can go back
  // to all.
  select.disabled = offered.size === 0;
}
