/*
 * Sorts what each stored table knows of one barcode into the lists that the editor shows. A
 * stopped supplier is only named as unavailable, a single checked package is a finished match, and
 * the rest become groups of candidates.
 */
import type { Database } from 'better-sqlite3';
import type { CandidateGroup, CatalogMatches, SupplierLink } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { supplierRecord } from '../../store/suppliers/links';
import { supplierOfTable } from './table-suppliers';
import { packagesOf, storedTables } from './tables';

/** What the suppliers' tables say of one product, for the editor. */
export function matchesOfProduct(db: Database, resource: Id, barcode: string): CatalogMatches {
  const matches: SupplierLink[] = [];
  const candidate_groups: CandidateGroup[] = [];
  const review_required_groups: CandidateGroup[] = [];
  const unavailable: { provider_id: Id }[] = [];
  for (const { id, provider_id, sha256 } of storedTables(db)) {
    const row = supplierOfTable(db, provider_id);
    const packages = row ? packagesOf(db, id, barcode) : [];
    const [first] = packages;
    // Tables without a supplier or without this barcode leave no trace in the reply.
    if (!row || !first) continue;
    const supplier = supplierRecord(resource, row);
    const selectable = packages.every(({ is_checked }) => is_checked);
    const candidates = packages.map(({ is_checked: _, ...candidate }) => candidate);
    if (supplier.stopped) unavailable.push({ provider_id });
    else if (selectable && packages.length === 1) {
      const { item_code, item_name } = first;
      matches.push({ ...supplier, item_code, item_name, unresolved: false });
    } else {
      // Even a single package lands here when it is unchecked. The digest ties a later choice to
      // this version of the table.
      const group = {
        supplier,
        provider_id,
        catalog_sha256: sha256,
        selectable,
        default_candidate_id: null,
        candidates,
      };
      (selectable ? candidate_groups : review_required_groups).push(group);
    }
  }
  return { protocol: 2, resource, matches, ambiguous: [], unavailable, candidate_groups, review_required_groups };
}
