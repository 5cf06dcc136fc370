import type { RegisterOption } from '../../../contract/sales';
import { $ } from '../../core/dom';
import { showOnKey } from '../../ui/dialogs/option-dialog';
import { type FilterKind, filterKinds, noChoices } from './choices';

/** The filters of the receipts as they stand. The hidden selects follow: they hold the first of each kind. */
export const filters = {
  /** The shop that the rest belongs to; null before anything was asked for. */
  scope: null as string | null,
  choices: noChoices,
  /** Null until the server has answered; what was chosen by then is checked with its answer. */
  areListsSupported: null as boolean | null,
  /** Names by code. */
  cashiers: new Map<string, string>(),
  /** Where cash may be taken. */
  registers: [] as readonly RegisterOption[],
  isRosterVerified: false,
};

interface FilterControl {
  readonly select: string;
  readonly key: string;
  readonly title: string;
  readonly all: string;
}

export const filterControls: Readonly<Record<FilterKind, FilterControl>> = {
  register: {
    select: '#salesDocumentsRegister',
    key: '#openSalesRegisters',
    title: '收银台',
    all: '全部收银台',
  },
  operator: {
    select: '#salesDocumentsOperator',
    key: '#openSalesCashiers',
    title: '收银员',
    all: '全部收银员',
  },
  payment_method: {
    select: '#salesDocumentsPaymentMethod',
    key: '#openSalesPaymentMethods',
    title: '收款类',
    all: '全部收款类',
  },
};

export const filterSelect = (kind: FilterKind): HTMLSelectElement | null =>
  $<HTMLSelectElement>(filterControls[kind].select);

export const filterKey = (kind: FilterKind): HTMLButtonElement | null => $<HTMLButtonElement>(filterControls[kind].key);

function keyText(kind: FilterKind): string {
  const [first, ...others] = filters.choices[kind];
  if (first === undefined) return filterControls[kind].all;
  if (others.length > 0) return `已选${others.length + 1}项`;
  const option = [...(filterSelect(kind)?.options ?? [])].find(({ value }) => value === first);
  return option?.text ?? first;
}

export function refreshFilterKeys(): void {
  for (const kind of filterKinds) showOnKey(filterKey(kind), keyText(kind));
}

export function choose(kind: FilterKind, codes: readonly string[]): void {
  filters.choices = { ...filters.choices, [kind]: codes };
  const [first = ''] = codes;
  const select = filterSelect(kind);
  if (!select) return;
  const isOffered = [...select.options].some(({ value }) => value === first);
  if (!isOffered) select.add(new Option(filters.cashiers.get(first) ?? first, first));
  select.value = first;
}

/** All receipts again; nothing is asked for. */
export function resetFilters(): void {
  for (const kind of filterKinds) choose(kind, []);
  refreshFilterKeys();
}

export function fillSelect(
  select: HTMLSelectElement | null,
  all: string,
  names: Iterable<readonly [code: string, name: string]>,
): void {
  select?.replaceChildren(new Option(all, ''), ...[...names].map(([code, name]) => new Option(name, code)));
}

let frame = 0;

/** Several changes at once lead to one query; what runs was asked for with other filters. */
export function queryAgain(): void {
  window.VarnoSalesReportSort?.invalidate('documents');
  window.VarnoSalesDocumentsQuery?.invalidate();
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(() => void window.VarnoSalesDocumentsQuery?.query());
}

export const cancelQueryAgain = (): void => cancelAnimationFrame(frame);
