/*
 * Builds the journal that keeps new products on the device until they are sent. Saving and
 * removing are decided inside one store transaction for the scope and barcode, so each decision
 * rests on the record as it lies there at that moment. Contact with the database is left to one
 * Sending object, which shares a single KeptProducts with save, remove and syncAll. Each save
 * gives the draft a new request_id, so a caller that still holds the earlier one is refused when
 * it tries to send or remove.
 */
import { newSaveId } from '../../core/values/new-save-id';
import { normalizeDetails } from '../new-product-fields/details';
import {
  canonicalBarcode,
  categoryBindingOf,
  checkedImage,
  checkNewProduct,
  checkSize,
} from '../new-product-fields/product-rules';
import type {
  NewProductFields,
  NewProductOptions,
  OfflineCreate,
  OfflineCreateItem,
  OfflineNewProductDraft,
} from '../new-products/services';
import { KeptProducts } from './kept-products';
import { Sending } from './sending';
import { syncAllOf } from './sync-all';

const messages = {
  printTarget: '请重新选择是否打印标签；输入仍保留',
  alreadySent: '这件商品已经同步过或正在同步，不能再改；请在待同步列表核对',
  categoryChanged: '分类已改，请重新选择一次分类再保存；原来的仍保留',
  notRemovable: '只能放弃尚未发送的新商品草稿',
};

const printTargets = ['none', 'computer', 'bluetooth'];

type Kept = Pick<OfflineNewProductDraft, 'details' | 'image' | 'editorAction'>;

/** What goes with the product; what isn't named stays as it was. */
function checkedOptions({ details, image, editorAction }: NewProductOptions): Kept {
  if (editorAction && !printTargets.includes(editorAction.target)) throw new Error(messages.printTarget);
  // A key appears only where something was given. An undefined value under a key would wipe the
  // earlier one when save spreads this over keptOf; null counts as given and goes on to
  // checkedImage or normalizeDetails.
  return {
    ...(details === undefined ? {} : { details: normalizeDetails(details) }),
    ...(editorAction ? { editorAction: { target: editorAction.target, staged: true } } : {}),
    ...(image === undefined ? {} : { image: checkedImage(image) }),
  };
}

/**
 * Picks what outlives an edit. The rest of the earlier record, such as the reason of a failed
 * attempt, is dropped because save builds the record anew.
 */
function keptOf({ details, image, editorAction }: OfflineNewProductDraft): Kept {
  return {
    ...(details === undefined ? {} : { details }),
    ...(editorAction ? { editorAction } : {}),
    ...(image === undefined ? {} : { image }),
  };
}

/** An editor that can't tell from which list the category came may leave it as it is, but not change it. */
function withEarlierBinding(product: NewProductFields, earlier: NewProductFields): NewProductFields {
  const binding = categoryBindingOf(earlier);
  if (!binding || categoryBindingOf(product)) return product;
  // A missing subcategory equals an empty one: undefined before and '' now keeps the binding,
  // while 'B' before and '' now is refused.
  const isSame =
    product.category_code === earlier.category_code &&
    (product.subcategory_code ?? '') === (earlier.subcategory_code ?? '');
  if (!isSame) throw new Error(messages.categoryChanged);
  return { ...product, ...binding };
}

/** A page makes one journal and keeps it: it knows what is on its way. */
export const createJournal: OfflineCreate['createJournal'] = (store) => {
  const kept = new KeptProducts(store);

  async function save(fields: NewProductFields, options: NewProductOptions = {}): Promise<OfflineNewProductDraft> {
    const scope = kept.scope();
    const barcode = canonicalBarcode(fields.barcode);
    const given = checkedOptions(options);
    checkNewProduct(fields);
    // The copy keeps later changes by the caller out of the draft, and the barcode is the same
    // canonical one that makes the record's key.
    const product: NewProductFields = { ...structuredClone(fields), barcode, print_label: false };
    checkSize(product);
    return kept.write({ scope, barcode }, (earlier) => {
      // The user may have changed while the store was opening, so the scope read above is compared
      // again before anything is written.
      kept.checkPresent(scope);
      if (earlier && earlier.status !== 'pending') throw new Error(messages.alreadySent);
      return {
        scope,
        barcode,
        product: earlier ? withEarlierBinding(product, earlier.product) : product,
        ...(earlier ? keptOf(earlier) : {}),
        ...given,
        operation: 'create',
        draft_id: earlier?.draft_id ?? newSaveId(),
        request_id: newSaveId(),
        status: 'pending',
        updated_at: new Date().toISOString(),
      };
    });
  }

  async function remove({ scope, barcode, request_id }: OfflineCreateItem): Promise<null> {
    kept.checkPresent(scope);
    return kept.write({ scope, barcode }, (stored) => {
      kept.checkPresent(scope);
      // An 'unknown' product stays, since the database may already have it. Returning null below
      // deletes the record.
      const isRemovable = stored?.status === 'pending' || stored?.status === 'conflict';
      if (!isRemovable || stored.request_id !== request_id) throw new Error(messages.notRemovable);
      return null;
    });
  }

  const sending = new Sending(kept);
  // These are arrow functions held in fields, so they keep their `this` when taken off the object;
  // find and list of KeptProducts are plain methods and need the wrappers below.
  const { submit, resumePostCreate, recheck, settle, giveUpStep } = sending;
  return {
    find: (barcode) => kept.find(barcode),
    list: () => kept.list(),
    save,
    remove,
    submit,
    resumePostCreate,
    resumeImage: resumePostCreate,
    recheck,
    settle,
    giveUpStep,
    syncAll: syncAllOf(kept, sending),
  };
};
