/*
 * Fetches the shown product's inventory changes anew at each opening of the dialog and lists them
 * by direction. The reply is kept, so changing the filter redraws the rows without another
 * request. The controller in read also marks which request is current: a result counts only while
 * read still holds the controller it started with. Closing the dialog cancels the request, and
 * closing the editor or resetting its form closes the dialog.
 */
import { editorPaths, type InventoryChange, type InventoryChanges, productParts } from '../../../contract/editor';
import { isAbortError } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { currentPosEditorBarcode, holdsExistingProduct } from '../shown-product';
import { passesDirection, shownChange, shownMoment } from './history-rules';

/** Who changed the stock of the product by hand, and why. */

let read: AbortController | null = null;
let reply: InventoryChanges | null = null;
let direction = 'all';

const dialog = (): HTMLDialogElement | null => $('#posInventoryHistoryDialog');
const filters = (): HTMLButtonElement[] => [
  ...(dialog()?.querySelectorAll<HTMLButtonElement>('[data-inventory-direction]') ?? []),
];

function say(text: string, isLoading = false): void {
  const status = $('#posInventoryHistoryStatus');
  status?.replaceChildren(text);
  status?.classList.toggle('loading', isLoading);
}

const rowOf = ({ changed_at, reason, delta }: InventoryChange) =>
  html`<tr><td>${shownMoment(changed_at)}</td><td>${reason}</td><td class="num ${delta > 0 ? 'increase' : 'decrease'}">${shownChange(delta)}</td></tr>`;

function showRows(): void {
  const rows = (reply?.items ?? []).filter(({ delta }) => passesDirection(delta, direction));
  setHtml($('#posInventoryHistoryBody'), html`${rows.map(rowOf)}`);
  // Without a reply the status is left alone, so an empty table isn't reported as a lack of
  // changes while reading.
  if (reply) say([rows.length ? '' : '没有符合条件的库存变动', ...(reply.notes ?? [])].filter(Boolean).join(' · '));
}

function choose(wanted: string): void {
  direction = wanted;
  for (const key of filters()) key.ariaPressed = String(key.dataset.inventoryDirection === wanted);
}

function stopReading(): void {
  read?.abort();
  read = null;
  $('#posInventoryHistoryStatus')?.classList.remove('loading');
}

async function open(): Promise<void> {
  const barcode = currentPosEditorBarcode();
  // Comparing with false also stops here when the dialog is missing, as open is then undefined.
  if (!barcode || !holdsExistingProduct() || dialog()?.open !== false) return;
  // The close event arrives later than the closing itself, so after a quick reopening the previous
  // request may still be running.
  stopReading();
  reply = null;
  choose('all');
  showRows();
  say('正在读取库存变动…', true);
  dialog()?.showModal();
  const own = new AbortController();
  read = own;
  // Asked again after the wait, since the dialog may have been closed or reopened, or the editor
  // may show another product.
  const isWanted = (): boolean => read === own && dialog()?.open === true && currentPosEditorBarcode() === barcode;
  try {
    const path = editorPaths.product + encodeURIComponent(barcode) + productParts.inventoryChanges;
    const changes = await services.api<InventoryChanges>(path, {
      signal: own.signal,
      preserveDatabaseSessionOnForbidden: true,
    });
    if (!isWanted()) return;
    reply = changes;
    showRows();
  } catch (error) {
    // A cancelled request is no failure to tell the user about, nor is one for a dialog that has
    // moved on.
    if (isWanted() && !isAbortError(error)) say(`读取失败：${error instanceof Error ? error.message : String(error)}`);
  } finally {
    // A newer opening may have put its own controller into read; stopping without this check would
    // cancel that request.
    if (read === own) stopReading();
  }
}

export function startInventoryHistory(): void {
  $('#openPosInventoryHistory')?.addEventListener('click', () => void open());
  for (const key of filters()) {
    key.addEventListener('click', () => {
      choose(key.dataset.inventoryDirection ?? 'all');
      // A filter chosen while still reading is only remembered; open applies it when the reply
      // comes.
      if (reply) showRows();
    });
  }
  const close = (): void => dialog()?.close();
  $('[data-close-inventory-history]')?.addEventListener('click', close);
  // Told late: by then it may be open for the next product.
  dialog()?.addEventListener('close', () => !dialog()?.open && stopReading());
  editorDialog()?.addEventListener('close', close);
  editorForm()?.addEventListener('reset', close);
}
