/*
 * Draws the card of one other owner from what the server says of him and what is chosen here. The
 * directions are worked out first, because the badge and the price line both depend on which of
 * them really works. The boxes follow rules of their own: they show whether a choice may be
 * changed, which is not the same as whether it has an effect yet. Nothing is stored or bound here;
 * the data attributes name the user and the kind of choice for whoever listens.
 */
import { mostSources, type ReferenceUser } from '../../../contract/price-sharing';
import { teamPaths } from '../../../contract/team';
import { html, type Markup, rawHtml } from '../../core/dom';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { type IconName, icon } from '../../ui/look/icons';
import { count } from '../../ui/numbers/amounts';
import type { ReferencePreference } from '../services';
import type { SharingCounts } from './preferences';

/** One owner: what the two of them have chosen, and what follows from it. */

const freshnessLabels: Readonly<Partial<Record<string, string>>> = {
  normal: '价格较新',
  warning: '超过 7 天没有更新',
  old: '超过 30 天没有更新',
};

interface Directions {
  /** This account sees his prices. */
  views: boolean;
  /** He sees this account's. */
  isViewed: boolean;
}

function directions(user: ReferenceUser, { reference, share }: ReferencePreference, selected: number): Directions {
  // Viewing needs the pairing, his consent and this account's choice, and stops for each card once
  // more than mostSources are selected. Being viewed has no such limit.
  return {
    views: selected <= mostSources && user.paired && user.shares_with_me && reference,
    isViewed: user.paired && share && user.views_my_prices,
  };
}

function status(
  user: ReferenceUser,
  { reference, share }: ReferencePreference,
  { views, isViewed }: Directions,
): Markup {
  const badge = (tone: string, sign: IconName, text: string): Markup =>
    html`<span class="state ${tone}">${rawHtml(icon(sign))}${text}</span>`;
  if (views && isViewed) return badge('ok', 'check', '互相可以查看');
  if (views) return badge('ok', 'check', '可以查看对方');
  if (isViewed) return badge('ok', 'check', '对方可以查看');
  // One of the four choices is enough to be waiting: with only reference ticked neither direction
  // works, yet the badge says that consent is still due.
  const isWaiting = reference || share || user.shares_with_me || user.views_my_prices;
  return isWaiting ? badge('wait', 'history', '等待双方授权') : badge('plain', 'minus', '没有共享');
}

function prices(user: ReferenceUser, views: boolean): string {
  if (!views) return '双方授权后，可以查看对方的店铺售价';
  const updated = user.prices_updated_at ? displayInquiryUpdateDate(user.prices_updated_at) : '暂无';
  return `价格更新：${updated} · ${count(user.price_count)} 个价格 · ${freshnessLabels[user.freshness] ?? '更新时间未知'}`;
}

function relation(user: ReferenceUser, { reference, share }: ReferencePreference): Markup {
  const steps: [isDone: boolean, done: string, open: string][] = [
    [user.shares_with_me, '对方允许您查看', '对方还没有允许您查看'],
    [reference, '您要查看对方', '您没有选择查看对方'],
    [share, '您允许对方查看', '您还没有允许对方查看'],
    [user.views_my_prices, '对方要查看您', '对方没有选择查看您'],
  ];
  return html`<ul class="sharing-relation">${steps.map(
    ([isDone, done, open]) =>
      html`<li${isDone && rawHtml(' class="active"')}>${isDone ? `✓ ${done}` : `○ ${open}`}</li>`,
  )}</ul>`;
}

function permission(
  user: ReferenceUser,
  kind: 'reference' | 'share',
  label: string,
  { isOn, isOpen }: { isOn: boolean; isOpen: boolean },
): Markup {
  return html`<label class="tick${!isOpen && ' off'}">
    <input type="checkbox" data-reference-user="${user.id}" data-reference-kind="${kind}"${isOn && rawHtml(' checked')}${!isOpen && rawHtml(' disabled')}>
    <i>${rawHtml(icon('check'))}</i><span>${label}</span></label>`;
}

function referenceUserAvatar({ id, name, has_avatar }: ReferenceUser): Markup {
  // Spreading splits by code points, so a first character outside the basic plane stays whole; a
  // name of blanks alone gets the fallback.
  const initial = ([...name.trim()][0] ?? '柏').toUpperCase();
  const image = has_avatar && html`<img src="${teamPaths.avatars}${encodeURIComponent(id)}" alt="">`;
  return html`<span class="avatar" aria-hidden="true">${initial}${image}</span>`;
}

export function referenceUserCard(
  user: ReferenceUser,
  preference: ReferencePreference,
  { selected }: SharingCounts,
): Markup {
  const { contact, reference, share } = preference;
  const working = directions(user, preference, selected);
  // With selected equal to mostSources, an unticked box is closed, while a ticked one stays open
  // so that a place can be freed.
  const isFull = !reference && selected >= mostSources;
  // A choice already made can be taken back even when the pairing is gone; the share box below
  // follows the same rule.
  const mayView = contact && (user.paired || reference) && !isFull;
  return html`<article class="sharing-user${!mayView && ' is-limited'}" aria-label="${user.display_name}">
    <header>
      ${referenceUserAvatar(user)}
      <div><p><b>${user.display_name}</b>${status(user, preference, working)}</p><p class="note">${prices(user, working.views)}</p></div>
    </header>
    ${relation(user, preference)}
    <footer>
      ${permission(user, 'reference', '查看对方的价格', { isOn: reference, isOpen: mayView })}
      ${permission(user, 'share', '允许对方查看我的价格', { isOn: share, isOpen: contact && (user.paired || share) })}
      <button class="key" type="button" data-reference-user="${user.id}" data-reference-kind="contact">${contact ? '移出名单' : '加入名单'}</button>
    </footer>
  </article>`;
}
