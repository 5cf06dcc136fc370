/*
 * Finds the newest unconfirmed edit of a product in the save queue and turns its request into
 * fields that can be laid over the copy. Both shapes of request body, flat or with a product
 * inside, end up as one flat set of changes.
 */
import type { CopiedProduct } from '../services';

/** What the phone's queue has still to send of a product: the copy is older than that. */

type Queue = NonNullable<typeof window.VarnoProductSaveQueueUI>;
type Job = ReturnType<Queue['engine']['rows']>[number];

export function waitingEdit(barcode: string): Job | null {
  const queue = window.VarnoProductSaveQueueUI;
  const identity = queue?.context()?.identity;
  const isWaiting = (job: Job): boolean =>
    job.mode === 'edit' && job.barcode === barcode && job.identity === identity && job.state !== 'confirmed';
  // With several edits waiting, the last row wins.
  return queue?.engine.rows().findLast(isWaiting) ?? null;
}

/**
 * A deferred edit takes precedence over the request body. A supplier of null becomes an empty
 * name, while undefined leaves the name untouched.
 */
export function changesIn({ followups, request: { body } }: Job): Partial<CopiedProduct> {
  const edit = followups.deferredEdit;
  const isWhole = 'product' in body;
  const { supplier, ...details } = edit?.extensions ?? (isWhole ? detailsIn(body) : {});
  const changes: Partial<CopiedProduct> = { ...(edit?.changes ?? (isWhole ? body.product : body)), ...details };
  if (supplier !== undefined) changes.editor_supplier_name = supplier?.name ?? '';
  return changes;
}

type Details = NonNullable<Job['followups']['deferredEdit']>['extensions'];

/**
 * Undefined values are dropped, since spreading them would overwrite known fields with nothing.
 */
function detailsIn({ supplier, chinese_name, net_quantity, net_unit }: Details): Details {
  const given = Object.entries({ supplier, chinese_name, net_quantity, net_unit }).filter(
    ([, value]) => value !== undefined,
  );
  return Object.fromEntries(given);
}
