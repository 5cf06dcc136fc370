/*
 * Offers other areas a way to stop the recovery, and watches storage for other windows.
 */
import { provide } from '../../core/services';
import { stopRecovery, stopRecoveryOf } from './recovery';

export function startPhoneConnection(): void {
  provide({ stopPrinterRecovery: stopRecovery });
  window.addEventListener('storage', ({ key }) => stopRecoveryOf(key));
}
