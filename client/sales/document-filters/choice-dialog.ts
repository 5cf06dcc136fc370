/*
 * Lets one dialog serve three kinds of filter. Opening it copies the confirmed codes and the
 * current scope into pending, each toggle replaces the codes there and redraws, and confirming
 * checks them before they reach the shared filters. Closing drops pending, so a cancelled choice
 * leaves no trace. The keys are refreshed after each accepted choice, but a new query follows only
 * when the set of codes differs.
 */
import { $, html, type Markup, rawHtml, setOptionalTextContent } from '../../core/dom';
import { answersHold } from '../../core/sessions/product-place';
import { type ListedOption, OptionDialog, toggledCodes } from '../../ui/dialogs/option-dialog';
import { type IconName, icon } from '../../ui/look/icons';
import { paymentIcon, spanishName } from '../payments/columns';
import { type FilterKind, filterKinds, joinedCodes, mostChoices, onlyOne } from './choices';
import { choose, filterControls, filterKey, filterSelect, filters, queryAgain, refreshFilterKeys } from './filters';

/** Where the user chooses several registers, cashiers or ways of paying. Nothing counts before he confirms it. */

interface Pending {
  readonly kind: FilterKind;
  readonly codes: readonly string[];
  readonly scope: string | null;
}

const dialog = new OptionDialog('salesMultiFilterPicker', 'data-multi-code');
let pending: Pending | null = null;

const unverifiedRoster = '暂未核对收银设备名单，请稍后刷新。';

function hintOf(kind: FilterKind): string {
  if (kind === 'payment_method') return '可多选。用其中任意一种付过款的单据都会列出。';
  if (kind === 'register' && !filters.isRosterVerified) return unverifiedRoster;
  return '可多选。与日期、付款方式等条件共同筛选。';
}

const showError = (text: string): void => setOptionalTextContent('salesMultiFilterError', text);

type Offered = Omit<ListedOption, 'isChosen'>;

function offered(kind: FilterKind): Offered[] {
  // Cashiers come from the map that setPeople fills; the other kinds are read from the options of
  // their hidden select.
  if (kind === 'operator') return [...filters.cashiers].map(([code, name]) => ({ code, name }));
  // The option with an empty value stands for all, and listed puts its own row for that first.
  const options = [...(filterSelect(kind)?.options ?? [])].filter(({ value }) => value);
  if (kind === 'payment_method') {
    return options.map(({ value, text }) => {
      const spanish = spanishName(value);
      return { code: value, name: text, note: spanish === text ? '' : spanish };
    });
  }
  // Registers that can't be selected or have no code are shown with code null, which listed never
  // marks as chosen; the note tells the user why.
  const unbound = filters.registers.filter(({ code, selectable }) => selectable === false || !code);
  return [
    ...options.map(({ value, text }) => ({ code: value, name: text })),
    ...unbound.map(({ name, note }) => ({ code: null, name, note: note || '这台设备还没有绑定收银台' })),
  ];
}

function listed({ kind, codes }: Pending): ListedOption[] {
  const options = offered(kind);
  // Chosen codes that are no longer offered keep a row, so the user can still untick them. With 7
  // chosen and only 8 offered, the rows are all, 8, then 7 with its remark.
  const gone = codes.filter((code) => !options.some((option) => option.code === code));
  return [
    { code: '', name: filterControls[kind].all, isChosen: codes.length === 0 },
    ...[...options, ...gone.map((code) => ({ code, name: `${code}（已不在名单）` }))].map((option) => ({
      ...option,
      isChosen: option.code !== null && codes.includes(option.code),
    })),
  ];
}

const glyphs: Readonly<Record<FilterKind, IconName>> = {
  register: 'till',
  operator: 'person',
  payment_method: 'wallet',
};

function picture(kind: FilterKind, code: string | null): Markup {
  const own = kind === 'payment_method' && code ? paymentIcon(code) : '';
  return own ? rawHtml(own) : html`<span class="option-dialog-glyph">${rawHtml(icon(glyphs[kind]))}</span>`;
}

const drawing = (shown: Pending) => ({
  options: listed(shown),
  picture: (code: string | null) => picture(shown.kind, code),
});

function open(kind: FilterKind): void {
  const select = filterSelect(kind);
  if (!select || select.disabled || filterKey(kind)?.disabled) return;
  pending = { kind, codes: filters.choices[kind], scope: filters.scope };
  setOptionalTextContent('salesMultiFilterTitle', `选择${filterControls[kind].title}`);
  setOptionalTextContent('salesMultiFilterHint', hintOf(kind));
  showError('');
  dialog.open(drawing(pending));
}

function toggle(code: string): void {
  if (!pending) return;
  pending = { ...pending, codes: toggledCodes(pending.codes, code) };
  showError('');
  dialog.draw(drawing(pending));
}

function problemOf({ kind, codes }: Pending): string {
  if (codes.length > mostChoices[kind]) return `最多选择${mostChoices[kind]}项，请减少后再试`;
  // Only a known false refuses several; null, before the server has answered, lets them through.
  return codes.length > 1 && filters.areListsSupported === false ? onlyOne : '';
}

function confirm(): void {
  // The scope may have changed while the dialog was open. Codes picked for one shop must not be
  // applied to another, so nothing happens unless answersHold accepts the two scopes.
  if (!pending || !answersHold(pending.scope ?? '', filters.scope ?? '')) return;
  const { kind, codes } = pending;
  const problem = problemOf(pending);
  showError(problem);
  if (problem) return;
  // Compared before choose overwrites the old codes. joinedCodes sorts, so 3, 1 against 1, 3 is no
  // change and asks for nothing.
  const isNew = joinedCodes(codes) !== joinedCodes(filters.choices[kind]);
  choose(kind, codes);
  dialog.close();
  refreshFilterKeys();
  if (isNew) queryAgain();
}

/** What can be chosen has changed. */
export function redrawChoiceDialog(): void {
  if (pending) dialog.draw(drawing(pending));
}

export const closeChoiceDialog = (): void => dialog.close();

export function startChoiceDialog(): void {
  for (const kind of filterKinds) filterKey(kind)?.addEventListener('click', () => open(kind));
  dialog.start(toggle);
  dialog.element?.addEventListener('close', () => {
    // If the dialog has been opened again by the time this event arrives, pending belongs to the
    // new opening and has to stay.
    if (!dialog.isOpen) pending = null;
  });
  $('#salesMultiFilterCancel')?.addEventListener('click', () => dialog.close());
  $('#salesMultiFilterConfirm')?.addEventListener('click', confirm);
}
