import { $ } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';

function openInquiry(): boolean {
  const tab = $<HTMLButtonElement>('.tab[data-tab="priceSearch"]');
  if (!tab?.checkVisibility() || tab.matches('.active, .disabled, :disabled, [aria-disabled="true"]')) return false;
  tab.click();
  return true;
}

/** The phone's back key leads from every other area to the inquiry; from there the app takes it. */
export function startWayBackToInquiry(): void {
  const back = window.VarnoNativeBack;
  if (!hasPhoneShell() || !back) return;
  const { consume } = back;
  back.consume = () => consume() || openInquiry();
}
