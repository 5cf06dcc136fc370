import type { PosProduct } from '../../../contract/editor';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { productPath } from '../editor-requests';
import type { BackgroundSaveDraft, CapturedElement } from '../services';

/** Nobody answered a save. Has the shop got it all the same? */

/** The user may be waiting for his input. */
const lookMs = 3000;

/** The product as the shop has it by now, with the save; else why there is none. */
export type Found = PosProduct | 'missing' | 'unknown';

const captured = (
  { nodes }: BackgroundSaveDraft,
  isWanted: (element: Element) => boolean,
): CapturedElement | undefined => nodes.find(({ element }) => isWanted(element));

/** What is missing then is its details, and they come back into the editor. */
export const isCreated = (draft: BackgroundSaveDraft): boolean =>
  captured(draft, ({ id }) => id === 'posProductEditForm')?.attributes.some(
    ([name]) => name === 'data-created-barcode',
  ) === true;

/**
 * A save has arrived when the shop has a newer product than the one that was changed, or the new one. Sent again under its
 * id it changes nothing then: the shop says once more what it said before, or that somebody else was quicker.
 */
export async function findSave(draft: BackgroundSaveDraft): Promise<Found> {
  const read = (signal: AbortSignal): Promise<PosProduct | null> =>
    services.api(productPath(draft.barcode), { cache: 'no-store', preserveDatabaseSessionOnForbidden: true, signal });
  try {
    const product = await withinAnswerLimit(read, lookMs);
    if (!product?.updated_at) return 'unknown';
    const changed = captured(draft, (element) => element.getAttribute('name') === 'expected_updated_at')?.value ?? '';
    const isSame = draft.mode === 'edit' && Date.parse(product.updated_at) === Date.parse(changed);
    return isSame ? 'missing' : product;
  } catch (error) {
    return errorStatus(error) === 404 ? 'missing' : 'unknown';
  }
}
