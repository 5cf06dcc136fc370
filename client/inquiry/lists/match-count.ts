/*
 * Puts a badge with the number of hits beside the search input and keeps it only while it belongs
 * to the text typed there. Callers reach it through `update` and `hide` on the window; typing
 * hides it too. While the badge shows, a status line that merely repeats the count is emptied,
 * whichever of the two was written first.
 */
import { $ } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';

/** How many products a search found, inside its box; the line below the box needn't say it again. */

const plainCount = /^(?:最新匹配|找到)\s*[\d,.\s]+\s*件商品$/;

interface Found {
  count: number;
  query: string;
  partial?: boolean;
}

export function startMatchCount(): void {
  const input = $<HTMLInputElement>('#globalSearchInput');
  const container = input?.closest<HTMLElement>('.search-history-control');
  if (!input || !container) return;
  const badge = document.createElement('span');
  badge.className = 'inquiry-match-count hidden';
  badge.setAttribute('aria-atomic', 'true');
  badge.setAttribute('aria-live', 'polite');
  container.append(badge);
  const status = $('#globalSearchStatus');
  const isShown = (): boolean => !badge.classList.contains('hidden');

  const tidyStatus = (): void => {
    // `找到 12 件商品` is cleared, while `已显示 50 件，还有更多商品` doesn't match and stays. Emptying the line
    // sets off the observer once more, but an empty text doesn't match, so it ends there.
    if (!status || !isShown() || !plainCount.test(status.textContent?.trim() ?? '')) return;
    status.textContent = '';
    status.classList.add('hidden');
  };

  const hide = (): void => {
    badge.classList.add('hidden');
    badge.textContent = '';
    container.classList.remove('has-inquiry-match-count');
    container.style.removeProperty('--inquiry-match-count-width');
  };

  const update = ({ count: found, query, partial = false }: Found): void => {
    const searched = String(query ?? '').trim();
    // The count of another question says nothing about this one.
    if (!Number.isSafeInteger(found) || found < 0 || !searched || searched !== input.value.trim()) {
      hide();
      return;
    }
    badge.textContent = `${partial ? '已显示 ' : ''}${count(found)} 件`;
    badge.classList.remove('hidden');
    container.classList.add('has-inquiry-match-count');
    // Measured once the new text is in place and rounded up, so that 41.2 gives `42px`.
    container.style.setProperty('--inquiry-match-count-width', `${Math.ceil(badge.getBoundingClientRect().width)}px`);
    tidyStatus();
  };

  input.addEventListener('input', hide);
  if (status) new MutationObserver(tidyStatus).observe(status, { childList: true, subtree: true, characterData: true });
  window.VarnoInquiryMatchCount = { update, hide };
}
