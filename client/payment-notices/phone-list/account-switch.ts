import { $, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

/**
 * On the phone the account's card holds what else stands beside it: the line that says how current the page is, and the
 * other accounts, behind an arrow.
 */
export function startAccountSwitch(): void {
  const card = $('#mpBroadcast .mp-account-card');
  const select = $<HTMLSelectElement>('#mpMerchant');
  if (!card || !select) return;
  const banner = $('#mpBanner');
  if (banner) card.querySelector('.mp-account-copy')?.append(banner);

  const accountSwitch = document.createElement('span');
  accountSwitch.className = 'mp-account-switch';
  setHtml(accountSwitch, rawHtml(icon('down')));
  select.setAttribute('aria-label', '切换收款账户');
  // It covers the arrow unseen: a tap opens the phone's own list.
  accountSwitch.append(select);
  card.append(accountSwitch);

  const showWhenUseful = (): void => {
    const accounts = [...select.options].filter(({ value, disabled }) => value && !disabled);
    accountSwitch.hidden = accounts.length < 2;
  };
  new MutationObserver(showWhenUseful).observe(select, {
    childList: true,
    subtree: true,
    attributeFilter: ['disabled'],
  });
  showWhenUseful();
}
