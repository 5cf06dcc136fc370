import type { User } from '../../../contract/core';
import { $, setOptionalTextContent } from '../dom';

type ShownUser = Pick<User, 'display_name' | 'username' | 'user_number' | 'avatar_url'>;

/** The first letter of the name stands behind the picture, for when there is none or it can't be read. */
export function showAvatar(place: Element | null, name: string, address: string | null | undefined): void {
  if (!place) return;
  const letter = [...name].at(0)?.toUpperCase() ?? '柏';
  const shown = place.querySelector('img')?.getAttribute('src');
  // A picture that is drawn anew would flicker.
  if (place.textContent === letter && (shown ?? '') === (address ?? '')) return;
  place.textContent = letter;
  if (!address) return;
  const picture = new Image();
  picture.alt = '';
  picture.addEventListener('error', () => picture.remove(), { once: true });
  picture.src = address;
  place.append(picture);
}

/** The page's header, and wherever else it names who is signed in. */
export function showSignedInUser({ display_name, username, user_number, avatar_url }: ShownUser): void {
  const name = display_name || '柏砚用户';
  setOptionalTextContent('headerAccountName', name);
  setOptionalTextContent('accountUsername', username);
  setOptionalTextContent('accountUserNumber', user_number);
  $('#headerAccountButton')?.setAttribute('title', `当前账号：${name}`);
  for (const place of document.querySelectorAll('#headerAccountAvatar, #accountAvatar')) {
    showAvatar(place, display_name, avatar_url);
  }
  for (const element of document.querySelectorAll('[data-signed-in-name]')) element.textContent = name;
}
