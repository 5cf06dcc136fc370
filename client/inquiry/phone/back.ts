import { $ } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';
import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { inquirySearchInput, typedQuery } from '../search-box/box';

/** A search is one step away from the whole list. */
function endSearch(): boolean {
  const input = inquirySearchInput();
  if (!input || !typedQuery() || !isPanelShown('priceSearch')) return false;
  input.value = '';
  services.runInquirySearch().catch(() => {
    // The table says that the products are missing.
  });
  return true;
}

function openInquiry(): boolean {
  const tab = $<HTMLButtonElement>('.tab[data-tab="priceSearch"]');
  if (!tab?.checkVisibility() || tab.matches('.active, .disabled, :disabled, [aria-disabled="true"]')) return false;
  tab.click();
  return true;
}

/** The phone's back key leads from every other area to the inquiry; from its whole list the app takes it. */
export function startWayBackToInquiry(): void {
  const back = window.VarnoNativeBack;
  if (!hasPhoneShell() || !back) return;
  const { consume } = back;
  back.consume = () => consume() || endSearch() || openInquiry();
}
