import type { SupplierSource } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';

/** The older program's database, which the set-up page finds on this computer. */
export const legacyResource: Id = 'legacy-ms2011';

/** Whose list of suppliers a store's database has. */
export const supplierSource = (resource: Id): SupplierSource =>
  resource === legacyResource ? 'MS_GYSLIST' : 'LUMATRA';
