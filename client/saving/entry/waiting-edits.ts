import type { InquiryRow } from '../../../contract/inquiry';
import { afterTaxPrice } from '../../core/prices/from-cost';
import { afterTaxRounding } from '../../core/prices/host-rounding';
import { type Services, services } from '../../core/services';
import type { CopiedProduct } from '../../editor/services';
import { isSentAtOnce } from '../pending-saves/job-stages';
import type { ProductSaveJob, SaveFields } from '../queue/job';
import { isStagedEdit } from '../queue/routes';

/** What the phone has still to send of products: until then the editor and the lists show it in place of older values. */

const listed = [
  'name',
  'chinese_name',
  'short_name',
  'additional_info',
  'retail_price',
  'cost_price',
  'promotion_price',
  'promotion_start_quantity',
  'total_fee_percent',
  'profit_percent',
  'similar_code',
] as const;

type Changes = Partial<CopiedProduct>;

/** On its way for longer than anybody needs to hear of; what was refused is the user's to look after. */
function isWaiting(job: ProductSaveJob): boolean {
  const { state, progress } = job;
  if (isStagedEdit(job) || state === 'unknown') return ['queued', 'sending', 'unknown'].includes(state);
  if (state === 'queued') return !isSentAtOnce(job, services.productSaveQueueContext());
  return state === 'sending' && Boolean(progress.retryingUnknown || progress.preflight_attempts);
}

function changesIn({ followups: { deferredEdit: edit }, request: { body } }: ProductSaveJob): Changes {
  const { supplier, chinese_name, net_quantity, net_unit }: SaveFields = edit?.extensions ?? body;
  const details = { chinese_name, net_quantity, net_unit, editor_supplier_name: supplier?.name };
  const given = Object.entries(details).filter(([, value]) => value !== undefined);
  return { ...(edit?.changes ?? ('product' in body ? body.product : body)), ...Object.fromEntries(given) };
}

const editsInQueue = (): ProductSaveJob[] =>
  (window.VarnoProductSaveQueueUI?.engine.rows() ?? []).filter(({ mode }) => mode === 'edit');

export const waitingEdit: Services['waitingEdit'] = (barcode) => {
  const job = editsInQueue().findLast((row) => row.barcode === barcode && row.state !== 'confirmed');
  return job ? { id: job.id, changes: isWaiting(job) ? changesIn(job) : {} } : null;
};

/** Apps without the queue keep changes by themselves. */
function keptChanges(): [barcode: string, changes: Changes][] {
  try {
    const kept = services.offlineProductDrafts(services.offlineProductDraftReadScope());
    return kept.filter(({ status }) => status === 'pending').map(({ barcode, changes }) => [String(barcode), changes]);
  } catch {
    // Their own card says that they can't be read.
    return [];
  }
}

let known: { scope: string; products: ReadonlyMap<string, Changes> } = { scope: '', products: new Map() };

/** The database has it, and the lists are about to: the old price mustn't come back for a moment. */
const isArriving = ({ state, barcode, cleanupPending }: ProductSaveJob): boolean =>
  state === 'confirmed' && !cleanupPending && known.products.has(barcode);

export function showWaitingEdits(): void {
  const inQueue = editsInQueue().filter((job) => isWaiting(job) || isArriving(job));
  const products = new Map([...keptChanges(), ...inQueue.map((job) => [job.barcode, changesIn(job)] as const)]);
  const scope = services.androidCatalogScope();
  const isNothing = products.size + known.products.size === 0;
  const isSame = scope === known.scope && JSON.stringify([...products]) === JSON.stringify([...known.products]);
  known = { scope, products };
  if (isNothing || isSame) return;
  // What has just arrived is in the phone's catalogue, but not yet in the list on screen.
  if (services.androidCatalogAvailable()) services.applyAndroidCatalogQuery();
  else services.renderMarketSearchRows();
}

/** Asked for every product at each redraw. */
export const withWaitingEdit: Services['withWaitingEdit'] = (row) => {
  const changes = known.products.get(String(row.barcode));
  if (!changes || known.scope !== services.androidCatalogScope()) return null;
  const given = listed.filter((field) => changes[field] !== undefined).map((field) => [field, changes[field]]);
  const changed: InquiryRow = { ...row, ...Object.fromEntries(given) };
  if ('cost_price' in changes || 'total_fee_percent' in changes) {
    const { cost_price = null, total_fee_percent } = changed;
    changed.after_tax_price = afterTaxPrice(cost_price, Number(total_fee_percent ?? 0), afterTaxRounding());
  }
  if (changes.specification !== undefined) changed.specification = String(changes.specification ?? '');
  return changed;
};
