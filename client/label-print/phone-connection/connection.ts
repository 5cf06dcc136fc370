/*
 * Asks the phone for its printer's state and turns the answer into what the product editor needs.
 * On the way the answer is left on the page and handed to the recovery, which isn't waited for.
 */
import { services } from '../../core/services';
import { hasPhonePort, immediateCall } from '../phone-port/calls';
import type { PrinterConnectionState } from '../services';
import { accountContext, currentContextKey } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { followRecovery, recoverBuiltin } from './recovery';

/** The phone's printer as the product editor sees it, which asks all the time. */
export async function editorConnection(): Promise<PrinterConnectionState> {
  const { resource_id: database } = accountContext();
  if (!hasPhonePort() || typeof database !== 'string' || !database) return { connected: false };
  const key = currentContextKey();
  if (key !== page.contextKey) services.adoptLabelContext();
  const state = await immediateCall('label_connection_status', { resource_id: database });
  // An answer for an earlier account must reach neither the page nor the recovery.
  if (key !== currentContextKey()) return { connected: false };
  page.phoneStatus = state;
  // Goes first: a finished recovery that isn't cleared would block the next one.
  followRecovery(state);
  void recoverBuiltin(state, database);
  const { phase, bluetooth_address: address = '', driver = '', transport_warm, immediate_ready } = state;
  return {
    connected: phase === 'connected' && Boolean(address),
    address,
    driver,
    phase,
    transportWarm: transport_warm === true,
    immediateReady: immediate_ready,
  };
}
