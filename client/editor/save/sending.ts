/*
 * Sends a prepared save and, for a new product, the net content and the photo that follow it; it
 * also describes the same save as an item for the queue. sendAndClose asks for that item first and
 * then hands sendProduct to the background run. On the way the captured draft is changed: once the
 * product exists, its form carries the created barcode, and a retry from that editor sends just
 * what is still owed.
 */
import { editorPaths, type PosProduct } from '../../../contract/editor';
import type { PosProductSaveReply, PosProductSaveRequest } from '../../../contract/saving';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { services } from '../../core/services';
import { keyOnPresentWay } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { BackgroundSaveDraft, CapturedElement, EditorSaveQueueItem } from '../../saving/services';
import type { CreatedFollowUps, PreparedSave, Saving } from './session';

/** The requests of a save. They go out while the editor may already show another product. */

const productPath = (barcode: string): string => editorPaths.product + encodeURIComponent(barcode);

/**
 * A combined request is passed on as it is. The plain body is cloned, so a later change to
 * save.body doesn't reach a request that was already built.
 */
function requestOf({ isCreate, barcode }: Saving, { body, combined }: PreparedSave): EditorSaveQueueItem['request'] {
  if (combined) return combined.request;
  const url = isCreate ? editorPaths.products : productPath(barcode);
  // A new product's body names everything that a creation needs.
  return { url, method: isCreate ? 'POST' : 'PATCH', body: structuredClone(body) as PosProductSaveRequest };
}

export async function sendProduct(saving: Saving, save: PreparedSave): Promise<PosProductSaveReply> {
  const { combined } = save;
  services.releasePressedControl();
  try {
    if (combined) return await withinAnswerLimit((signal) => combined.execute(signal));
    const { url, method, body } = requestOf(saving, save);
    const reply = await withinAnswerLimit((signal) =>
      services.api<PosProductSaveReply>(url, {
        method,
        json: body,
        signal,
        productSaveScopeKey: keyOnPresentWay(saving.scope),
        preserveDatabaseSessionOnForbidden: true,
      }),
    );
    // A failure in here rejects the whole send although the product is already stored. By then the
    // draft says so, which keeps a retry from creating it twice.
    if (saving.isCreate) await completeCreated(saving, save, reply.product);
    return reply;
  } finally {
    // Released whether the sending worked or not; a plain save has nothing to release.
    combined?.release();
  }
}

/** The product exists from now on. If the rest fails, the editor that comes back owes only that. */
async function completeCreated({ barcode, scope }: Saving, { draft, followUps }: PreparedSave, product?: PosProduct) {
  // The barcode in the reply goes before the one that was sent.
  const created = String(product?.barcode ?? barcode);
  // This must come before the follow-ups: if one of them throws, the mark stays in the draft, and
  // the next save takes the way of completeCreatedProduct.
  markCaptured(draft, created, product?.updated_at);
  if (followUps) await sendFollowUps(created, followUps, scope);
  // All is stored, so the empty barcode takes the mark off again; the version written above stays.
  markCaptured(draft, '');
}

export async function sendFollowUps(barcode: string, followUps: CreatedFollowUps, scope: string): Promise<void> {
  const { netContent, savePhoto } = followUps;
  const details = window.VarnoProductEditorDetails;
  // One after the other: when the net content fails, the photo isn't sent either.
  if (netContent)
    await withinAnswerLimit(async () => details?.saveCreatedNetContent(barcode, netContent, keyOnPresentWay(scope)));
  if (savePhoto) await withinAnswerLimit(() => savePhoto(barcode, keyOnPresentWay(scope)));
}

/**
 * Works on the captured nodes and not on the page, which may show another product by now. The
 * attribute is the one that the form's dataset.createdBarcode reads.
 */
function markCaptured({ nodes }: BackgroundSaveDraft, createdBarcode: string, version?: string): void {
  const form = nodes.find(({ element }) => element.id === 'posProductEditForm');
  if (form) {
    // The old mark is dropped first, so that there is at most one; an empty barcode adds none.
    form.attributes = form.attributes.filter(([name]) => name !== 'data-created-barcode');
    if (createdBarcode) form.attributes.push(['data-created-barcode', createdBarcode]);
  }
  const isVersion = ({ element }: CapturedElement): boolean => element.getAttribute('name') === 'expected_updated_at';
  const field = nodes.find(isVersion);
  // Without the new version, a retry would send the one from before the product was created.
  if (field && version) field.value = version;
}

/** Null where saves don't outlive the page. Throws when the photo can't be kept. */
export async function queueItemOf(saving: Saving, save: PreparedSave): Promise<EditorSaveQueueItem | null> {
  if (!window.VarnoProductSaveQueueUI?.available()) return null;
  const { action, isCreate } = saving;
  const { combined, draft, followUps, body } = save;
  // Only what the draft calls editable goes into the snapshot; a missing value becomes empty text
  // and a missing tick becomes false.
  const editable = draft.nodes.filter(({ editable }) => editable);
  return {
    name: body.name ?? '',
    request: requestOf(saving, save),
    followups: {
      ...(isCreate && followUps
        ? {
            netContent: followUps.netContent,
            image: (await window.VarnoProductEditorDetails?.newProductImageRecord?.()) ?? null,
          }
        : {}),
      ...(action
        ? {
            editorAction: {
              target: action.target,
              continueScanning: action.continueScanning,
              immediate: action.immediate,
            },
          }
        : {}),
    },
    snapshot: editable.map(({ element, value = '', checked = false }) => ({
      name: element.getAttribute('name') ?? '',
      id: element.id,
      value,
      checked,
    })),
    // Here the page still holds the product that was open before a new one.
    base: isCreate ? null : (state.onlineProductDraftBase?.product ?? null),
    // For a plain save this and markFailed do nothing, so whoever keeps the item needn't ask which
    // kind it is.
    release: () => combined?.release(),
    markFailed: () => combined?.markFailed(),
  };
}
