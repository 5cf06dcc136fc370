/*
 * Writes the header of the console: name, alias and CVU of the account shown, and its picture.
 * `shownAccount` picks the account from the last snapshot and the chosen merchant; without one,
 * the header sums up how many there are. The picture comes last and on its own time, with the logo
 * in its place until it has loaded.
 */
import type { MPAccount, MPProfileSource } from '../../../contract/payment-notices';
import { $ } from '../../core/dom';
import { none } from '../console-state/formats';
import { chosenValue } from '../console-state/place';
import { mpConsole } from '../console-state/state';
import { safeAvatarUrl } from './avatar';

/** The account that the page speaks of; none where there are several and none is chosen. */
export function shownAccount(accounts = mpConsole.snapshot?.accounts ?? []): MPAccount | undefined {
  const chosen = chosenValue('mpMerchant');
  // A chosen id that matches no account counts as no choice: a single account is still shown, two
  // or more give none.
  return accounts.find(({ id }) => String(id) === chosen) ?? (accounts.length === 1 ? accounts[0] : undefined);
}

/**
 * The title is written even when empty, so that the note of the account shown before does not stay
 * behind.
 */
function write(id: string, text: string, title = ''): void {
  const element = $(`#${id}`);
  if (!element) return;
  element.textContent = text;
  element.title = title;
}

const sourceNotes: Record<MPProfileSource, string> = { provider: '', manual: '由店主填写，不是官方返回的资料' };
const notSet = '未设置';

export function renderAccountHeader(): void {
  const accounts = mpConsole.snapshot?.accounts ?? [];
  const account = shownAccount(accounts);
  if (account) {
    const { display_name, official_name, alias, cvu, sources } = account.profile;
    write('mpAccountName', display_name || account.name || '收款账户', official_name);
    // Without an alias the title is the empty alias itself, so `未设置` never carries a note about
    // its source.
    write('mpAccountAlias', alias || notSet, alias && sourceNotes[sources.alias]);
    write('mpAccountCVU', cvu || notSet, cvu && sourceNotes[sources.cvu]);
  } else {
    write('mpAccountName', accounts.length > 0 ? '全部收款账户' : '尚未连接收款账户');
    write('mpAccountAlias', accounts.length > 0 ? `共 ${accounts.length} 个账户` : none);
    write('mpAccountCVU', none);
  }
  const { avatar_data, avatar_url } = account?.profile ?? {};
  const domain = mpConsole.snapshot?.picture_domain;
  // Embedded data goes first; the address is tried only where the data is missing or refused.
  showAvatar(safeAvatarUrl(avatar_data, domain) || safeAvatarUrl(avatar_url, domain));
}

/** The logo stands there until the picture has come. */
function showAvatar(address: string): void {
  const image = $<HTMLImageElement>('#mpAccountAvatar');
  const logo = $('#mpAccountFallback');
  if (!image || !logo) return;
  // The header is drawn again with every view. Setting the same picture anew would bring the logo
  // back for a moment each time.
  if (address && image.getAttribute('src') === address) return;
  const showPicture = (isThere: boolean): void => {
    image.hidden = !isThere;
    logo.hidden = isThere;
  };
  showPicture(false);
  // The old handlers go before the address does, so that no late event of the former picture
  // switches the two.
  image.onload = image.onerror = null;
  if (!address) {
    image.removeAttribute('src');
    return;
  }
  // Compares the attribute as it stands when the event comes: one that belongs to an address since
  // replaced changes nothing.
  const isWanted = (): boolean => image.getAttribute('src') === address;
  image.onload = () => isWanted() && showPicture(true);
  image.onerror = () => isWanted() && showPicture(false);
  image.src = address;
}
