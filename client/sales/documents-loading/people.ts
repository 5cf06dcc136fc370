import type { SalesDocuments } from '../../../contract/sales';
import { $ } from '../../core/dom';
import { answersHold } from '../../core/sessions/product-place';

/** Who may be chosen in the filters. A choice stays as long as the shop does, also when he sold nothing in these days. */

const operatorSelect = (): HTMLSelectElement | null => $<HTMLSelectElement>('#salesDocumentsOperator');
const everybody = (): HTMLOptionElement => new Option('全部收银员', '');

let shownScope: string | null = null;

export function beginSalesDocumentsPersonnel(scope: string): void {
  const isOther = shownScope === null || !answersHold(shownScope, scope);
  shownScope = scope;
  if (isOther) operatorSelect()?.replaceChildren(everybody());
  window.VarnoDocumentQuery?.loadingPeople(scope);
}

/** Throws when the server left out a filter that was asked for. */
export function renderSalesDocumentsPersonnel(reply: SalesDocuments, scope: string): void {
  const select = operatorSelect();
  if (select) fill(select, reply);
  window.VarnoDocumentQuery?.setPeople(reply, scope);
}

function fill(select: HTMLSelectElement, { operators, operator_labels: names }: SalesDocuments): void {
  select.disabled = !Array.isArray(operators);
  select.title = select.disabled ? '现在读不到收银员名单' : '';
  if (select.disabled) return;
  const chosen = select.value;
  const codes = new Set([...operators.map((code) => String(code).trim()), chosen]);
  codes.delete('');
  select.replaceChildren(everybody(), ...[...codes].map((code) => new Option(names?.[code] ?? code, code)));
  select.value = chosen;
}
