import { provide } from '../core/services';

export function provideCatalogPending(): void {
  provide({ loadCatalogFoundation: async () => {} });
}
