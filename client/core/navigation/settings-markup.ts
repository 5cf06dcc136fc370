import { insertMarkup } from '../later-markup';
import { services } from '../services';
import { state } from '../state';

/** The settings come with their first opening, or once the page stands. */
export function insertSettings(): void {
  if (!insertMarkup('settings')) return;
  // What they would show if they had been there from the start
  if (state.databaseAccess) services.renderDatabaseAccess(state.databaseAccess);
  services.renderOwnDatabaseStatus(state.dashboard);
  services.renderClientSurface();
  services.scopedCapabilityRuntime.apply();
}
