import { withMarkup } from '../../core/later-markup';
import { provide } from '../../core/services';
import { startPairingForms } from '../pairing/form';
import { openComputerBindingFromClient, startHostBinding } from '../pairing/host-binding';
import { generateDatabasePairing, readPairingRequest } from '../pairing/pairing';
import { handleDatabaseAccessPanelClick } from './actions';
import { followAccessChanges } from './changes';
import { renderDatabaseAccess } from './panel';

/** Who may use the shop's database: the cards on the pages of the database and of devices and accounts. */
export function startDatabaseAccess(): void {
  provide({
    renderDatabaseAccess,
    generateDatabasePairing: async (request, button, options) =>
      generateDatabasePairing(readPairingRequest(request), button, options),
    openComputerBindingFromClient,
  });
  withMarkup('settings', () => {
    startHostBinding();
    startPairingForms();
  });
  followAccessChanges();
  document.addEventListener('click', handleDatabaseAccessPanelClick);
}
