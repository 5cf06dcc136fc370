import { $ } from '../../core/dom';
import { hasPhoneShell, isAndroidApp } from '../../core/host/mode';
import { errorStatus } from '../../core/requests/error';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';

export const consolePanel = (): HTMLElement | null => $('#mpBroadcast');

/**
 * The account and shop that the page works for right now; empty while there is none. The way to the shop's products
 * doesn't matter: a line that comes back must not make new payments old ones.
 */
export function currentScope(): string {
  const shop = services.selectedDatabaseResource()?.id;
  const account = currentUser()?.id;
  return shop && account ? `${shop}|${account}` : '';
}

/** Somebody looks at the payments. */
export function isConsoleVisible(): boolean {
  return !document.hidden && consolePanel()?.classList.contains('active') === true;
}

/** The phone reads sums first; see `VarnoMPHistory`. */
export const isSummaryMode = (): boolean => window.VarnoMPHistory?.enabled() === true;

/** The phone's own list and page of a movement, in place of the table and the dialog. */
export const isPhone = (): boolean => isAndroidApp() || hasPhoneShell();

/** The chosen value of a filter, or what stands in a field of the page. */
export function chosenValue(id: string): string {
  return $<HTMLInputElement | HTMLSelectElement>(`#${id}`)?.value ?? '';
}

/** 401 or 403: who asks may not see the payments any more. */
export function isAccessRefused(error: unknown): boolean {
  return [401, 403].includes(errorStatus(error));
}
