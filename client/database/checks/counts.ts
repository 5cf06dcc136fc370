import { databaseChangeEvent } from '../../core/host/change-stream';
import { isRecord } from '../../core/json-record';
import { isPanelShown } from '../../core/navigation/shown-area';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { readDatabaseAccess } from './load';

/**
 * How many products and categories a shop has is told with the list of databases, which a page reads when it connects. Some
 * may have been made since: the first ones of a new shop, for instance.
 */

const counted = ['product', 'categories'];
/** Often several are changed one after another. */
const gatheredMs = 2000;
let isOutdated = false;

/** For who looks at the counts now; nobody else is asked for them. */
export async function readChangedCounts(): Promise<void> {
  const { databaseAccess: access } = state;
  const isDatabasePage = state.managementTarget === 'system';
  if (!isOutdated || !access || !(isDatabasePage || isPanelShown('overview'))) return;
  isOutdated = false;
  try {
    const { resources } = await readDatabaseAccess();
    for (const resource of access.resources) {
      const { product_count, category_count } = resources.find(({ id }) => id === resource.id) ?? resource;
      Object.assign(resource, { product_count, category_count });
    }
  } catch {
    // Whoever looks next asks again.
    isOutdated = true;
    return;
  }
  // A check that ended meanwhile has brought newer ones.
  if (state.databaseAccess !== access) return;
  services.renderClientSurface();
  if (state.dashboard) services.renderDesktopOverview(state.dashboard);
  if (isDatabasePage) services.renderDatabaseAccess(access);
}

export function followCounts(): void {
  provide({ readChangedCounts });
  document.addEventListener(databaseChangeEvent, (event) => {
    const change: unknown = event instanceof CustomEvent ? event.detail : null;
    if (isOutdated || !isRecord(change) || !counted.includes(String(change.kind))) return;
    isOutdated = true;
    setTimeout(() => void readChangedCounts(), gatheredMs);
  });
}
