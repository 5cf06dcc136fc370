import { provide } from '../../core/services';
import { refreshAndroidCashierBackups } from './after-products';
import { browser } from './page-store';

/** Copies of the lists of people and cashiers, for when the store can't be reached. */
export function start(): void {
  window.VarnoTeamBackup = browser(window) ?? undefined;
  provide({ refreshAndroidCashierBackups });
}
