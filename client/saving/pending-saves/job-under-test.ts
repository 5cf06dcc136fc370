/*
 * Builds the one waiting edit that the tests beside it vary. The caller's changes are spread last,
 * so they replace whole top-level fields; a given `progress` or `request` is not merged with the
 * default one.
 */
import type { ProductSaveJob } from '../queue/job';
import type { SaveQueueContext } from '../services';

/** For tests: a waiting save of a product, and the place it belongs to. */

export const identity = '["1","7"]';
export const barcode = '7790000000017';

export const context: SaveQueueContext = {
  identity,
  scope: '["7","lan","lan","1"]',
  editorScope: '7|lan|lan|1',
  online: true,
};

export const jobOf = (changes: Partial<ProductSaveJob> = {}): ProductSaveJob => {
  // Settled first because the request carries it too: `{ id: 'single-2' }` also gives request_id
  // 'single-2'.
  const id = changes.id ?? 'single-1';
  return {
    id,
    identity,
    scope: context.scope,
    barcode,
    name: 'YERBA MATE',
    mode: 'edit',
    request: {
      url: `/api/pos-products/${barcode}`,
      method: 'PATCH',
      body: { request_id: id, retail_price: 3190, expected_updated_at: '2026-03-12T12:00:00.000Z' },
    },
    followups: {},
    snapshot: [],
    base: null,
    state: 'queued',
    error: '',
    progress: {},
    ...changes,
  };
};
