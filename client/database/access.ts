/*
 * Gives the rest of the page its way to the database access cards through the services record,
 * then starts host binding, the pairing forms, the following of access changes and the click
 * handling.
 */
import { provide } from '../core/services';
import { handleDatabaseAccessPanelClick } from './access-actions';
import { followAccessChanges } from './access-changes';
import { renderDatabaseAccess } from './access-panel';
import { databaseAccessStatusLabel, databasePermissionGrid } from './access-rights';
import { openComputerBindingFromClient, startHostBinding } from './host-binding';
import { generateDatabasePairing, readPairingRequest } from './pairing';
import { startPairingForms } from './pairing-form';

/** Who may use the shop's database: the cards on the pages of the database and of devices and accounts. */
export function startDatabaseAccess(): void {
  provide({
    renderDatabaseAccess,
    databaseAccessStatusLabel,
    databasePermissionGrid,
    // Being async, the wrapper turns an error thrown by readPairingRequest into a rejected
    // promise.
    generateDatabasePairing: async (request, button, options) =>
      generateDatabasePairing(readPairingRequest(request), button, options),
    openComputerBindingFromClient,
  });
  startHostBinding();
  startPairingForms();
  followAccessChanges();
  // One listener on the document also serves cards that are drawn later.
  document.addEventListener('click', handleDatabaseAccessPanelClick);
}
