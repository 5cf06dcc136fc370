import type { TeamBackupScope } from '../../core/bridge/team-backup-scope';
import type { TeamBackupContext } from './reads';

/** Of the team panel's scope; the sign-in itself isn't among them, so that copies outlast it. */
const keyPlaces = [0, 2, 3, 4, 5, 6];
const accountAt = 0;
const resourceAt = 2;

function partsOf(scope: string | null | undefined): string[] {
  const parts: unknown = JSON.parse(scope ?? 'null');
  return Array.isArray(parts) ? parts.map((part) => String(part ?? '')) : [];
}

const keyOf = (parts: readonly string[]): string => JSON.stringify(keyPlaces.map((place) => parts[place]));

/** Null when this device may read no copies: nobody has signed in, no database is chosen, or no right says so. */
export function contextOf({ scope, offline, previousScope }: TeamBackupScope): TeamBackupContext | null {
  const parts = partsOf(scope);
  const resource = parts[resourceAt];
  if (parts.length <= Math.max(...keyPlaces) || !parts[accountAt] || !resource) return null;
  const previous = partsOf(previousScope);
  return { key: keyOf(parts), legacyKey: previous.length ? keyOf(previous) : '', resource, online: !offline };
}
