import type {
  NewProductStep,
  OfflineCreate,
  OfflineCreateItem,
  OfflineNewProductDraft,
} from '../new-products/services';

/** What can be done with a product that is kept here, by how far it has come. */

export const wantsLabel = ({ editorAction }: Pick<OfflineCreateItem, 'editorAction'>): boolean =>
  Boolean(editorAction?.target) && editorAction?.target !== 'none';

/** The database has said that the product exists. */
export const isConfirmed = ({ status, barcode, confirmed }: OfflineCreateItem): boolean =>
  status === 'unknown' && Number(confirmed?.gid) > 0 && confirmed?.barcode === barcode;

export const canSync: OfflineCreate['canSync'] = (draft) => {
  if (draft.status === 'pending') return true;
  const { image, details, finish_pending, create_base_result } = draft;
  const hasMore = Boolean(image || details || finish_pending || create_base_result) || wantsLabel(draft);
  return isConfirmed(draft) && hasMore;
};

export function stepsLeft(draft: OfflineNewProductDraft): NewProductStep[] {
  const { details, details_done, image, image_done, finish_pending, finish_done } = draft;
  const steps: NewProductStep[] = [];
  if (details && !details_done) steps.push('details');
  if (image && !image_done) steps.push('image');
  if ((finish_pending || wantsLabel(draft)) && !finish_done) steps.push('finish');
  return steps;
}
