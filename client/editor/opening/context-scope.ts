/*
 * Builds a string that names the current database, access session and rights, and puts an
 * EditorContext on the window that works with it. The context compares that string when it is
 * used, so a changed part is noticed then, without any event.
 */
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { EditorContext } from './context';

/** Changes with the product scope, whenever the access session is renewed, and with the rights in the database. */
function productEditorContextScope(): string {
  const { databaseAccessSession: session, databaseConnection: connection, databaseAccess: access } = state;
  const connectedId = session?.resource_id || connection?.resource_id;
  const resource = connectedId
    ? access?.resources.find(({ id }) => String(id) === String(connectedId))
    : services.selectedDatabaseResource(access);
  const parts: unknown[] = [
    services.posProductMetadataCacheKey(),
    session?.resource_id,
    session?.remote,
    session?.permission_version,
    session?.expires_at,
    resource?.permission_version,
    resource?.updated_at,
  ];
  return JSON.stringify(parts.map((part) => String(part ?? '')));
}

export function startEditorContext(): void {
  // Has to come first: the constructor of EditorContext already asks for the scope through
  // services.
  provide({ productEditorContextScope });
  window.VarnoProductEditorContext = new EditorContext(
    (path, options) => services.api(path, options),
    () => services.productEditorContextScope(),
    Date.now,
    () => window.VarnoProductReadTiming?.capture()?.markCoreReady(),
  );
}
