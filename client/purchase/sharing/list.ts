import { mostContacts, mostSources, type ReferenceUser } from '../../../contract/price-sharing';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { preferenceOf, referenceSharingCounts } from './preferences';
import { referenceUserCard } from './user-card';

/** Without its picture the first character of the name shows. */
function bindReferenceAvatarFallback(container: Element): void {
  for (const image of container.querySelectorAll<HTMLImageElement>('.avatar img')) {
    if (image.complete && image.naturalWidth === 0) image.remove();
    else image.addEventListener('error', () => image.remove(), { once: true });
  }
}

const card = (user: ReferenceUser): Markup => referenceUserCard(user, preferenceOf(user.id), referenceSharingCounts());

function draw(selector: string, markup: Markup): void {
  const container = $(selector);
  if (!container) return;
  setHtml(container, markup);
  bindReferenceAvatarFallback(container);
}

export function renderReferenceUserList(): void {
  const users = (state.referenceUsers ?? []).filter(
    (user) => preferenceOf(user.id).contact || user.shares_with_me || user.views_my_prices,
  );
  const { contacts, selected } = referenceSharingCounts();
  const list = users.length
    ? html`<div class="sharing-users">${users.map(card)}</div>`
    : html`<p class="sharing-message">还没有价格共享用户，可以用对方的编号查找</p>`;
  draw(
    '#referenceSourceList',
    html`<p class="sharing-counts">名单 <b>${contacts}</b> / ${mostContacts} 位 · 查看价格 <b>${selected}</b> / ${mostSources} 位</p>${list}`,
  );
}

/** The owner who was found by his number, or what there is to say of the search. */
export function renderReferenceSearchResult(text = ''): void {
  const found = state.referenceSearchResult;
  const message = text && html`<p class="sharing-message">${text}</p>`;
  draw('#referenceSearchResult', found ? card(found) : html`${message}`);
}

/** After a choice: one of them may open or close others, and the same owner may stand in both places. */
export function redrawReferenceUsers(): void {
  const focused = document.activeElement;
  const place = focused?.closest('#referenceSourceList, #referenceSearchResult');
  const { referenceUser, referenceKind } = focused instanceof HTMLElement ? focused.dataset : {};
  renderReferenceUserList();
  renderReferenceSearchResult();
  // Who works with the keyboard stays where he was.
  const controls = [...(place?.querySelectorAll<HTMLElement>(`[data-reference-kind]`) ?? [])];
  controls
    .find(({ dataset }) => dataset.referenceUser === referenceUser && dataset.referenceKind === referenceKind)
    ?.focus({ preventScroll: true });
}
