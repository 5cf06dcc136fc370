import type { DatabaseResource } from '../../../contract/database';
import { databaseChangeEvent } from '../../core/host/change-stream';
import { services } from '../../core/services';
import { accessToken, connectedResourceId } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { writeText } from '../../core/storage';
import { databaseConnectionReadyForReuse, selectedDatabaseResource } from '../chosen/resource';
import { isPageVisible } from '../page-facts';
import type { ConnectionMode } from '../services';

export function rememberConnectionMode(mode: ConnectionMode): void {
  writeText('varno-database-connection-mode', mode);
}

/** Shows everywhere on the page how the connection stands now. */
export function renderConnection(): void {
  services.renderClientSurface();
  services.renderOwnDatabaseStatus(state.dashboard);
}

/** No requests can go out; when the database is back, the user is asked anew about changes kept on the phone. */
export function forgetConnection(): void {
  state.databaseAccessSession = null;
  state.authorizedLanDatabase = null;
  state.offlineSyncPromptedResource = null;
}

let announced = '';

/** Tells the page when it works with another database, or with new rights on the same one. */
export function announceDatabaseChange(): void {
  const present = JSON.stringify([connectedResourceId(), accessToken()]);
  if (present === announced) return;
  announced = present;
  document.dispatchEvent(new CustomEvent(databaseChangeEvent));
}

/** The check for which they are being read; null while nobody reads them. */
let capabilitiesAskedIn: number | null = null;

/** Reads what the user may do in this database, without holding anything up. */
export function refreshDatabaseCapabilitiesInBackground(resource: DatabaseResource | null): void {
  const version = services.databaseDetection.version();
  const isCurrent = () => services.databaseDetection.version() === version && isPageVisible();
  capabilitiesAskedIn = version;
  services.scopedCapabilityRuntime
    .refresh(resource, { isCurrent })
    .catch(() => {
      // The controls stay off until they are asked for again.
    })
    .finally(() => {
      if (capabilitiesAskedIn === version) capabilitiesAskedIn = null;
    });
}

/** The line may have broken under them, or the phone was put away: an owner would go on without his keys. */
export function readMissingDatabaseCapabilities(): void {
  const isAsked = capabilitiesAskedIn === services.databaseDetection.version();
  if (state.scopedCapabilitiesResolved || isAsked || !databaseConnectionReadyForReuse()) return;
  // The store computer's older software knows no such rights.
  if (state.databaseConnection?.mode !== 'local') refreshDatabaseCapabilitiesInBackground(selectedDatabaseResource());
}
