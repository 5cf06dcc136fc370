import type { InquiryRow } from '../../../contract/inquiry';
import type { AndroidCatalogWrites } from '../services';
import { withRows } from './rows-in-list';

const changedAt = ({ source_updated_at, updated_at }: InquiryRow): number =>
  Date.parse(source_updated_at || updated_at || '');

/** False where either time is unknown. */
const isAsNew = (listed: InquiryRow, saved: InquiryRow): boolean => changedAt(listed) >= changedAt(saved);

/** What was saved on this phone shows in every list that it reads later, until the list has caught up. */
export function createAndroidCatalogWrites(): AndroidCatalogWrites {
  let scope = '';
  const saved = new Map<string, InquiryRow>();

  /** False without a catalogue; what was saved in another one says nothing about this one. */
  const enter = (given: string): boolean => {
    if (given !== scope) saved.clear();
    scope = given;
    return scope !== '';
  };

  return {
    remember(given, product) {
      if (!enter(given) || !product.barcode) return;
      const barcode = String(product.barcode);
      saved.set(barcode, { ...product, barcode });
    },

    merge(given, rows, { backup = false } = {}) {
      if (!enter(given) || saved.size === 0) return rows;
      return withRows(rows, saved, (listed, product) => {
        if (!isAsNew(listed, product)) return { ...listed, ...product };
        // The database may answer the next list from a state before this one; the phone's copy never goes back.
        if (backup) saved.delete(product.barcode);
        else saved.set(product.barcode, { ...product, ...listed, barcode: product.barcode });
        return listed;
      });
    },
  };
}
