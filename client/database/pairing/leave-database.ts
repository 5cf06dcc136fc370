import type { Id } from '../../../contract/values';
import { forgetDatabaseInUse } from '../../core/sessions/access-revocation';
import { savedResourceId } from '../chosen/resource';

/**
 * Gives up a database of this device. The server tells every page that works with it; this one must not report its own
 * doing as the owner's.
 */
export async function leaveDatabase<Reply>(id: Id, leave: () => Promise<Reply>): Promise<Reply> {
  const isInUse = savedResourceId() === id;
  if (isInUse) window.LumatraPlatform?.closeDatabaseEvents();
  try {
    const reply = await leave();
    if (isInUse) forgetDatabaseInUse();
    return reply;
  } catch (error) {
    if (isInUse) window.LumatraPlatform?.connectDatabaseEvents(id);
    throw error;
  }
}
