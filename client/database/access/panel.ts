/*
 * Draws a database access answer onto the page: the usable databases, the lock on the checkout
 * buttons, the form for pairing codes, and the grants with their audit list. renderDatabaseAccess
 * stores the answer in the shared state first and then runs the parts in order. The pairing form
 * must come before the grants, because it settles which database the owner is authorising for, and
 * the grants are filtered by that. Choices that have to outlast a redraw are kept in data
 * attributes of the form and the folds, and in workedWith.
 */
import type { DatabaseAccessData, DatabaseResource } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { checkoutDeniedText } from '../../core/navigation/checkout-gate';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { isActiveResource } from '../chosen/mode';
import { savedResourceId } from '../chosen/resource';
import { showHostPairing } from '../pairing/host-binding';
import { hidePairingResult, isPairingUnderWay, pairingForm, pairingRefused } from '../pairing/pairing';
import { databaseConnectionTriggerLabel } from '../records/labels';
import { auditRows, grantRows, managedUsers } from './panel-grants';
import { resourceRows } from './panel-resources';

/** The database page and, on the page of devices and accounts, what belongs to the owner. Drawn anew as a whole. */

type Access = Partial<DatabaseAccessData>;

/** This page runs on the computer that keeps the shop's database. */
function isDatabaseHost({ host_pairing, host_detected, host_bound }: Access): boolean {
  // host_pairing alone isn't enough; the host must also have been detected or already be bound.
  return Boolean(host_pairing && (host_detected || host_bound));
}

/** Opens or closes the fold when what it leads to is needed or no longer; in between it is the user's. */
function offer(id: string, isNeeded: boolean): void {
  const fold = $<HTMLDetailsElement>(`#${id}`);
  // The last need is remembered on the element itself. If the user closes a fold while usable
  // stays 0, the next drawing finds needed already at true and leaves it closed. On the first
  // drawing the attribute is absent, so the fold is always set.
  if (!fold || fold.dataset.needed === String(isNeeded)) return;
  fold.dataset.needed = String(isNeeded);
  fold.open = isNeeded;
}

function drawResources(access: Access, isHost: boolean): void {
  const usable = (access.resources ?? []).filter(isActiveResource).length;
  offer('databaseAccessPairingInputCard', usable === 0);
  // An employee who was shut out needs no shop of his own.
  offer('databaseSetupGuide', access.resources?.length === 0);
  // A missing limit or one of 0 counts as 1, so an account without any database is never told that
  // it is full.
  const limit = Math.max(1, access.resource_limit ?? 1);
  setOptionalTextContent('databaseAccessResourceTitle', '已连接的商品数据库');
  setOptionalTextContent('databaseAccessResourceHint', '选择当前使用的商品数据库');
  for (const id of ['databaseAccessResourceHint', 'databaseAccessClaimHint']) $(`#${id}`)?.classList.remove('hidden');
  $('#databaseAccessClientHint')?.classList.toggle('hidden', isHost);
  $('#databaseAccessHostHint')?.classList.toggle('hidden', !isHost);

  setOptionalTextContent('databaseAccessCountBadge', `${usable} / ${limit} 个`);
  // With usable 1 and limit 1 the badge reads 1 / 1 个 and the note appears. Only active databases
  // count, so one that is still pending takes no place.
  const isFull = usable >= limit;
  const note = isFull ? `已连接 ${usable} 个商品数据库，最多 ${limit} 个。要连接其他数据库，请先断开一个。` : '';
  setOptionalTextContent('databasePairingLimitNote', note);
  $('#databasePairingLimitNote')?.classList.toggle('hidden', !isFull);
  setHtml($('#databaseAccessResourceList'), resourceRows(access, isHost));
}

/** The till is for those whom the owner of the chosen database lets sell. */
function guardCheckout(resources: readonly DatabaseResource[]): void {
  // Where the chosen database isn't in the list, nothing is known against selling and the buttons
  // stay open. Otherwise selling takes ownership or the checkout_sale permission.
  const current = resources.find(({ id }) => String(id) === savedResourceId());
  const isAllowed = !current || current.is_owner || Boolean(current.permissions?.includes('checkout_sale'));
  for (const button of document.querySelectorAll<HTMLButtonElement>('button:is([data-tab], [data-overview-tab])')) {
    // The selector finds every tab button of both kinds; only those that lead to outage are locked
    // or opened.
    if ((button.dataset.tab ?? button.dataset.overviewTab) !== 'outage') continue;
    button.disabled = !isAllowed;
    button.setAttribute('aria-disabled', String(!isAllowed));
    button.title = isAllowed ? databaseConnectionTriggerLabel('checkout-open') : checkoutDeniedText;
  }
}

/** Where the owner has turned to another shop since, perhaps in another window, he means the people of that one. */
let workedWith = '';

/**
 * Takes the first of these that is still offered: the database last set on the form, the one this
 * device works with, the first in the list. With nothing offered the answer is an empty string.
 */
function chooseAuthorizationResource(form: HTMLFormElement | null, offered: readonly { id: Id }[]): string {
  const ids = offered.map(({ id }) => String(id));
  const present = savedResourceId();
  // The form's choice holds only while the saved database is the same as at the last drawing. With
  // 7 saved and 8 on the form, 8 stays; once 9 is saved, 8 is forgotten and 9 is taken if it is
  // offered. workedWith must therefore be overwritten after this comparison, not before.
  const remembered = present === workedWith ? (form?.dataset.authorizationResource ?? '') : '';
  workedWith = present;
  return [remembered, present].find((id) => ids.includes(id)) ?? ids[0] ?? '';
}

/** Answers the database on which the owner lets others work now. */
function drawPairingForm(access: Access, isHost: boolean): string {
  const form = pairingForm();
  const offered = access.authorization_available ? (access.authorization_resources ?? []) : [];
  const chosen = chooseAuthorizationResource(form, offered);
  const isLocked = access.authorization_locked === true;
  const isAllowed = access.authorization_allowed === true;
  const canAuthorise = isHost || offered.length > 0;

  const select = $<HTMLSelectElement>('#databaseAuthorizationResource');
  setHtml(select, html`${offered.map(({ id, name }) => html`<option value="${id}">${name || '商品数据库'}</option>`)}`);
  // Set after the options are drawn, since a select can only take a value that one of its options
  // has.
  if (select) select.value = chosen;
  $('#databaseAuthorizationResourceLabel')?.classList.toggle('hidden', offered.length < 2);
  $('#databaseAccessPairingRule')?.classList.toggle('hidden', !(canAuthorise && isAllowed));

  if (form) {
    // This compares with the database of the previous drawing, so it has to run before the
    // attribute is overwritten. A code that was made for one database would otherwise stay on view
    // beside another.
    if (form.dataset.authorizationResource !== chosen) hidePairingResult();
    form.dataset.authorizationResource = chosen;
    form.dataset.codeLocked = String(isLocked);
    form.dataset.authorizationAllowed = String(isAllowed);
    window.VarnoDevicePermissionMatrix?.init(form);
    // Runs after the matrix's init, so that fields standing in the form by then are covered too. A
    // missing permission alone doesn't disable the fields; it stops the submit button.
    for (const field of form.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')) {
      field.disabled = isLocked || !canAuthorise;
    }
    const submit = form.querySelector<HTMLButtonElement>('[type="submit"]');
    if (submit) {
      // While the shop's setup is unfinished the button stays open even without permission,
      // because it then reads 先完成开店设置 instead of offering a code. A pairing that is under way
      // closes it in every case.
      submit.disabled = isPairingUnderWay() || !canAuthorise || !(isLocked || isAllowed);
      submit.textContent = isLocked ? '先完成开店设置' : '生成授权码';
    }
  }
  // The later reason wins: the unfinished setup overrides the refusal. The hint is hidden below
  // under just the conditions that leave it empty.
  let hint = canAuthorise ? '' : '连接商品数据库后可生成授权码。';
  if (canAuthorise && !isAllowed) hint = pairingRefused;
  if (isLocked) hint = '商品数据库还没有设置完成，完成后才能授权其他账号。';
  setOptionalTextContent('databaseAccessOwnerHint', hint);
  $('#databaseAccessOwnerHint')?.classList.toggle('hidden', canAuthorise && !isLocked && isAllowed);
  return chosen;
}

/** Finds the control again on which the keyboard stood, once its card has been drawn anew. */
function followFocus(): () => void {
  // Has to be called before the list is replaced, since it notes the card and the position of the
  // focused control; the returned function is called afterwards. If the third control of a card
  // had the focus, the third control of the new card with the same grant gets it.
  const controls = (card: Element | null | undefined) => [
    ...(card?.querySelectorAll<HTMLElement>('summary, input, select, button') ?? []),
  ];
  const card = document.activeElement?.closest<HTMLElement>('[data-device-grant-edit]');
  // Stays at -1 when the focus is outside the cards, as the list of controls is empty then; the
  // focus is left alone in that case.
  const place = controls(card).findIndex((control) => control.matches(':focus'));
  return () => {
    if (!card || place < 0) return;
    const cards = document.querySelectorAll<HTMLElement>('[data-device-grant-edit]');
    const same = [...cards].find(({ dataset }) => dataset.deviceGrantEdit === card.dataset.deviceGrantEdit);
    // A card that is gone or has fewer controls than before yields undefined, and nothing is
    // focused.
    controls(same)[place]?.focus({ preventScroll: true });
  };
}

function drawGrants(access: Access, chosen: string): void {
  const all = access.grants ?? [];
  // Grants are narrowed to one database only if the answer keeps them per database and one is
  // chosen; otherwise all are shown. The number of accounts in the heading follows the shown
  // grants, not the whole list.
  const isPerResource = access.grants_per_resource === true && chosen !== '';
  const shown = isPerResource ? all.filter(({ resource_id }) => String(resource_id) === chosen) : all;
  setOptionalTextContent('databaseManagedUserHeading', `${managedUsers(shown)}个账号`);
  const restoreFocus = followFocus();
  setHtml($('#databaseAccessGrantList'), grantRows(shown, access));
  restoreFocus();
  setHtml($('#databaseAccessAuditList'), auditRows(access.audit_events));
}

export function renderDatabaseAccess(access: DatabaseAccessData): void {
  // Comes first because the draft card drawn next is given no arguments and the other parts share
  // this state.
  state.databaseAccess = access;
  services.renderOfflineProductDraftCard();
  const isHost = isDatabaseHost(access);
  drawResources(access, isHost);
  guardCheckout(access.resources ?? []);
  showHostPairing(access);
  // The argument is evaluated first, so the form is drawn and carries the chosen database before
  // the grant cards are built. GrantOperation later compares a card's database with that attribute
  // of the form.
  drawGrants(access, drawPairingForm(access, isHost));
}
