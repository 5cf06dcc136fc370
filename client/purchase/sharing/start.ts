/*
 * Starts the price sharing form and carries its state between the server and the page.
 * startPriceSharing binds the listeners and provides loadReferenceSources as a service. An answer
 * that is read goes through showSharing, which replaces the shared state and draws from it. Ticks
 * and contact buttons change only the preferences held here; submitting the form sends them all
 * together, after which both the sharing and the dashboard are read again.
 */
import { priceSharingPaths, type ReferenceSharing } from '../../../contract/price-sharing';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, setHtml, setOptionalTextContent } from '../../core/dom';
import { errorStatus } from '../../core/requests/error';
import { showFailure } from '../../core/requests/show-failure';
import { currentUser } from '../../core/rights/scoped-identity';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { showUnread } from '../../ui/look/unread';
import { setWorking } from '../../ui/working-button';
import { redrawReferenceUsers, renderReferenceSearchResult, renderReferenceUserList } from './list';
import { renderSharingSettings, switchMarketSharing } from './market';
import {
  changeReferencePreference,
  collectReferenceSettings,
  preferenceOf,
  rememberReferenceUserPreference,
} from './preferences';
import { dropReferenceSearch, findReferenceUser } from './search';
import { put, readAnew } from './sending';

/** Prices that shops show each other: to everybody without a name, or to friends who have agreed on it. */

let loads = 0;

async function loadReferenceSources(): Promise<void> {
  loads += 1;
  // Each call raises the number, so an earlier one that ends late neither shows its answer nor
  // frees the lists while the later one is still reading.
  const isCurrent = holdCurrent(() => loads);
  dropReferenceSearch();
  // What is chosen now would be gone with the answer.
  setChoosable(false);
  try {
    const sharing = await services.api<ReferenceSharing>(priceSharingPaths.sharing);
    if (isCurrent()) showSharing(sharing);
  } catch (error) {
    if (!isCurrent()) return;
    // Once something has been read it stays on the page, and the caller gets the error. Only a
    // failed first reading puts the problem in its place.
    if (state.referenceSharing) throw error;
    showProblem(error);
  } finally {
    if (isCurrent()) setChoosable(true);
  }
}

function setChoosable(isChoosable: boolean): void {
  for (const list of document.querySelectorAll<HTMLElement>('#referenceSourceList, #referenceSearchResult'))
    list.inert = !isChoosable;
}

function showSharing(sharing: ReferenceSharing): void {
  state.referenceSharing = sharing;
  state.referenceUsers = sharing.users ?? [];
  state.referenceUserPreferences = new Map();
  // Somebody may have been found while the others were read.
  const found = state.referenceSearchResult;
  // The map was just emptied, so the person found needs an entry again as well as those listed.
  for (const user of found ? [...state.referenceUsers, found] : state.referenceUsers)
    rememberReferenceUserPreference(user);
  showProblem();
  setOptionalTextContent('ownUserNumber', `您自己的编号是 ${currentUser()?.user_number ?? '—'}，对方用它可以找到您`);
  renderSharingSettings(sharing.market);
  renderReferenceUserList();
  if (found) renderReferenceSearchResult();
}

/** In place of everything else, as long as nothing was ever read. */
function showProblem(error?: unknown): void {
  $('#priceSharing')?.classList.toggle('hidden', error !== undefined);
  const place = $('#priceSharingProblem');
  // The shop's staff can do nothing about it.
  if (errorStatus(error) === 403) setHtml(place, blank('blank', '这里由店主设置', connectionErrorText(error)));
  else if (error === undefined) place?.replaceChildren();
  else showUnread(place, '没有读到价格共享', error, loadReferenceSources);
}

async function save(button: HTMLButtonElement | null): Promise<void> {
  setWorking(button, true);
  setChoosable(false);
  try {
    // The settings are collected inside the try, so an error thrown there is also shown and the
    // button is freed again.
    await put(priceSharingPaths.sharing, collectReferenceSettings());
    services.notice('价格共享设置已保存');
    // Reading starts only after the put has succeeded, so that the answer can already contain what
    // was saved.
    await readAnew(() => Promise.all([services.loadReferenceSources(), services.loadDashboard()]));
  } catch (error) {
    showFailure(error);
  } finally {
    setChoosable(true);
    setWorking(button, false);
  }
}

function toggleContact(userId: string): void {
  const users = state.referenceUsers ?? [];
  // Somebody just found may not be listed yet, so the search result is looked through last.
  const user = [...users, state.referenceSearchResult].find((known) => known?.id === userId);
  if (!user) return;
  const isAdded = !preferenceOf(userId).contact;
  if (!changeReferencePreference(userId, 'contact', isAdded)) return;
  // Somebody removed stays in the list with contact turned off until the settings are saved; only
  // a newcomer has to be appended.
  if (isAdded && !users.includes(user)) state.referenceUsers = [...users, user];
  redrawReferenceUsers();
  if (!isAdded) services.notice('已移出名单，保存后生效');
}

function startChoices(form: HTMLFormElement): void {
  form.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLInputElement)) return;
    const { referenceUser, referenceKind } = target.dataset;
    // Contact is a button and is handled by the click listener; other fields of the form carry no
    // user and are passed over.
    if (!referenceUser || (referenceKind !== 'reference' && referenceKind !== 'share')) return;
    changeReferencePreference(referenceUser, referenceKind, target.checked);
    // Redraws even if the change was refused, so that the boxes follow the stored preferences and
    // not the click.
    redrawReferenceUsers();
  });
  form.addEventListener('click', ({ target }) => {
    const button = target instanceof Element && target.closest<HTMLElement>('[data-reference-kind="contact"]');
    if (button) toggleContact(button.dataset.referenceUser ?? '');
  });
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void save(form.querySelector<HTMLButtonElement>('footer > .key.main'));
  });
}

function startSearch(): void {
  const input = $<HTMLInputElement>('#referenceUserSearch');
  // Somebody found belongs to the text that was searched for, so the result goes as soon as that
  // text changes.
  input?.addEventListener('input', () => dropReferenceSearch());
  input?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    void findReferenceUser();
  });
  $('#referenceUserSearchButton')?.addEventListener('click', () => void findReferenceUser());
}

export function startPriceSharing(): void {
  provide({ loadReferenceSources });
  const form = $<HTMLFormElement>('#referenceSourcesForm');
  if (form) startChoices(form);
  startSearch();
  const toggle = $<HTMLInputElement>('#sharePricesToggle');
  toggle?.addEventListener('change', () => void switchMarketSharing(toggle));
}
