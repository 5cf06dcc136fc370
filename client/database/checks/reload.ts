import { services } from '../../core/services';
import { untilConnectionChecked } from '../../core/sessions/finding-shop';
import type { ConnectionTrigger } from '../services';

async function load(trigger: ConnectionTrigger, force: boolean): Promise<void> {
  try {
    await services.loadDatabaseAccess({ trigger, force });
  } catch {
    // The change itself has been made; the connection's status tells what is wrong with the reading.
  }
}

/** After a change of somebody's rights. A check that began before it may not know of it, so its end is waited for. */
export async function reloadDatabaseAccess(trigger: ConnectionTrigger, { force = false } = {}): Promise<void> {
  await untilConnectionChecked();
  await load(trigger, force);
}

/** After a database was won or lost: a running check has the wrong target. */
export function reconnectDatabase(trigger: ConnectionTrigger): Promise<void> {
  services.databaseDetection.invalidate();
  return load(trigger, true);
}
