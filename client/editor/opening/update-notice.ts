/*
 * Tells the user that a product was changed on another device, in two independent ways. A change
 * event from the database matters here only for the product open in the editor, which is then
 * reloaded, verified or marked with a warning, depending on how it is open. Apart from that,
 * noticeRemoteProductUpdate shows a general notice for a barcode, with the best name and
 * specification it can find.
 */
import { editorPaths, type PosProduct } from '../../../contract/editor';
import type { InquiryRow } from '../../../contract/inquiry';
import { holdCurrent } from '../../core/current';
import { databaseChangeEvent } from '../../core/host/change-stream';
import { isRecord } from '../../core/json-record';
import { editorForm, isEditorOpen, setEditorStatus } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { productUpdateText } from '../../ui/notices/product-update';

/** A product that somebody changed on another device. */

type KnownProduct = Partial<Pick<PosProduct, 'name' | 'barcode'>> & { product_name?: string; specification?: unknown };

let remoteProductNoticeSequence = 0;

/**
 * The lists are searched in this order and the first match wins. A list that isn't an array counts
 * as empty.
 */
function rowOnHand(barcode: string): InquiryRow | undefined {
  const lists = [state.marketAllRows, state.marketSearchRows, state.marketDisplayRows];
  return lists.flatMap((rows) => (Array.isArray(rows) ? rows : [])).find((row) => String(row.barcode) === barcode);
}

async function readNewest(barcode: string): Promise<KnownProduct | null> {
  const path = editorPaths.product + encodeURIComponent(barcode);
  const options = { cache: 'no-store', preserveDatabaseSessionOnForbidden: true } as const;
  // A failed read becomes null, so the notice can fall back on what is at hand.
  return services.api<PosProduct>(path, options).catch(() => null);
}

async function noticeRemoteProductUpdate(barcode: string, known: KnownProduct = {}): Promise<void> {
  remoteProductNoticeSequence += 1;
  // The number is raised before it is held, so a newer call outdates this one: of two updates in
  // quick succession only the second is announced. A change of database drops the notice too.
  const isCurrent = holdCurrent(
    () => remoteProductNoticeSequence,
    () => services.selectedDatabaseResource(state.databaseAccess)?.id,
  );
  // With no read, no row and nothing known, the name falls back to the general word for a product.
  const product = (await readNewest(barcode)) ?? rowOnHand(barcode) ?? known;
  if (!isCurrent()) return;
  const name = String(product.name || ('product_name' in product && product.product_name) || '商品').trim();
  const specification = String(product.specification ?? '').trim();
  // A name 茶 with specification 12 gives "茶  规格 12"; without a specification the name stands
  // alone.
  const subject = specification ? `${name}  规格 ${specification}` : name;
  services.notice([subject, barcode, '该商品已在其他设备更新'].join('\n'), false, { tone: 'warning' });
}

/** Only the product that is open matters: what is typed into it belongs to an older version now. */
function warnAboutOpenProduct(event: Event): void {
  const detail: unknown = event instanceof CustomEvent ? event.detail : null;
  if (!isRecord(detail) || !detail.barcode || services.isOwnProductMutation(detail)) return;
  // An activity changes what the product costs at the till, and nothing that is edited here.
  if (detail.kind === 'promotions') return;
  // Made text because the form's dataset holds text, and a numeric barcode would not equal it.
  const barcode = String(detail.barcode);
  const form = editorForm();
  if (!isEditorOpen() || form?.dataset.mode !== 'edit' || form.dataset.barcode !== barcode) return;
  // Who only looks at the price must see the new one, and has nothing to lose.
  if (form.dataset.readOnly) {
    void services.openPosProductEditor(barcode);
    return;
  }
  const checking = window.VarnoBackupFirstProduct;
  // An open session checks the product itself: verification is demanded before the retry starts,
  // and the warning below is skipped.
  if (checking?.hasSession()) {
    checking.requireVerification(barcode);
    void checking.retry();
    return;
  }
  setEditorStatus('这件商品已在其他设备更新。请先关闭，重新打开后再改');
  services.notice(productUpdateText(barcode));
}

export function startRemoteUpdateNotice(): void {
  provide({ noticeRemoteProductUpdate });
  document.addEventListener(databaseChangeEvent, warnAboutOpenProduct);
}
