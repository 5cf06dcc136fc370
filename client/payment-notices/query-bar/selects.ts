/*
 * Fills the selects of the query bar from a reply and keeps each choice that is still offered.
 * Every refill goes through offer, which restores the value or falls back to "all". The direction
 * has to be filled before the payment methods, because their "all" label depends on it.
 * followSelects runs last, once options and values are settled.
 */
import type { MPRecordsSnapshot } from '../../../contract/payment-notices';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { chosenValue } from '../console-state/place';
import { mpConsole } from '../console-state/state';
import { followSelects } from '../filters/follow-selects';

type Choices = Iterable<readonly [code: string, label: string]>;

/** What each select offers while nothing is known. */
const allLabels = {
  mpMerchant: '全部账户',
  mpDirection: '全部收支',
  mpMethod: '全部资金来源',
  mpStatus: '全部状态',
  mpStore: '全部门店',
  mpPos: '全部刷卡机',
} as const;
type FilterId = keyof typeof allLabels;

const option = ([code, label]: readonly [string, string]): Markup => html`<option value="${code}">${label}</option>`;

/** Whatever was chosen stays chosen as long as it is offered. */
function offer(select: HTMLSelectElement, choices: Markup): void {
  // Replacing the options loses the choice, so it is read first.
  const { value } = select;
  setHtml(select, choices);
  select.value = value;
  // A value without a matching option leaves the select blank with index -1; the empty value
  // brings back "all".
  if (select.selectedIndex < 0) select.value = '';
}

function fillFilterSelect(id: FilterId, choices: Choices, allLabel: string = allLabels[id]): void {
  const select = $<HTMLSelectElement>(`#${id}`);
  if (select) offer(select, html`${option(['', allLabel])}${[...choices].map(option)}`);
}

/** Only "all" is left to choose. */
export function emptyFilterSelects(): void {
  // With no choices left, offer also drops whatever was chosen before.
  for (const id of Object.keys(allLabels) as FilterId[]) fillFilterSelect(id, []);
  followSelects();
}

const allMethods: Readonly<Record<string, string>> = { income: '全部收款方式', expense: '全部付款方式' };

/**
 * A group's heading can't be chosen, so all cards together need an option of their own ahead of
 * the group.
 */
const beforeCards = [
  ['transfer', '转账'],
  ['cards', '全部银行卡'],
] as const;
const cards = [
  ['debit_card', '现金卡'],
  ['credit_card', '信用卡'],
] as const;
const afterCards = [
  ['mercado_cards', 'Mercado Pago 银行卡'],
  ['account_money', 'Dinero disponible'],
  ['consumer_credits', 'Mercado Pago 信用额度'],
  ['bank_account', '银行账户'],
  ['qr', '二维码'],
  ['point', '刷卡机'],
] as const;
/** The provider's own word for a bank account is a bank transfer. */
const offered = new Set<string>([...beforeCards, ...cards, ...afterCards].map(([code]) => code)).add('bank_transfer');

/** The ways to pay, the usual ones first; those that only the provider knows follow. */
export function renderMethodOptions(): void {
  const select = $<HTMLSelectElement>('#mpMethod');
  if (!select) return;
  // With no direction chosen the lookup finds nothing and the general label serves.
  const allLabel = allMethods[chosenValue('mpDirection')] ?? allLabels.mpMethod;
  // Codes listed above are left out, or they would appear twice: from qr and a code not listed
  // here, only the latter is added.
  const others = Object.entries(mpConsole.snapshot?.methods ?? {}).filter(([code]) => !offered.has(code));
  offer(
    select,
    html`${option(['', allLabel])}${beforeCards.map(option)}<optgroup label="银行卡">${cards.map(option)}</optgroup>${[
      ...afterCards,
      ...others,
    ].map(option)}`,
  );
  // Drops the two characters for "all": 全部收款方式 is announced as 收款方式.
  select.setAttribute('aria-label', allLabel.slice(2));
}

/** What a reply offers to choose from. */
export function fillFilters({ accounts, statuses, stores, pos_terminals, location_note }: MPRecordsSnapshot): void {
  fillFilterSelect('mpDirection', [
    ['income', '收入'],
    ['expense', '支出'],
  ]);
  fillFilterSelect(
    'mpMerchant',
    accounts.map(({ id, name }) => [id, name]),
  );
  // With one account or none there is nothing to choose, so the label goes together with its
  // select.
  $('#mpMerchant')
    ?.closest('label')
    ?.toggleAttribute('hidden', accounts.length <= 1);
  renderMethodOptions();
  // The last entry is not among the reply's statuses; it is added here as one choice for all
  // failures.
  fillFilterSelect('mpStatus', [...Object.entries(statuses), ['failures', '所有未成功的交易']]);
  fillFilterSelect('mpStore', Object.entries(stores));
  fillFilterSelect('mpPos', Object.entries(pos_terminals));
  followSelects();
  const note = $('#mpLocationNote');
  if (!note) return;
  // The note goes only when there are both stores and terminals; two stores without a terminal
  // still show it.
  note.hidden = Object.keys(stores).length > 0 && Object.keys(pos_terminals).length > 0;
  note.textContent = location_note || '官方资料里还没有门店或刷卡机。';
}
