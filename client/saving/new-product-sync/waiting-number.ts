import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { currentCatalogFailure } from '../../core/requests/catalog-read-failure';
import { services } from '../../core/services';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { count } from '../../ui/numbers/amounts';
import { localNewProductJournal, scopeKey } from '../new-product-journal/page-journal';
import type { OfflineNewProductDraft } from '../new-products/services';
import { isWaiting } from './card-texts';
import { localNewProductSyncConnection } from './connection';
import { openLocalNewProducts, showLocalNewProducts, syncAll } from './keys';
import { drawList, isListOpening } from './list';
import { keepOfflineLists } from './offline-lists';

/** In the inquiry: how many new products wait for the database. Once it is back, the user is asked whether to send them. */

function listKey(): HTMLElement | null {
  const known = $('#openLocalNewProducts');
  if (known) return known;
  const key = document.createElement('button');
  Object.assign(key, { id: 'openLocalNewProducts', type: 'button', className: 'key wide kept-changes-key hidden' });
  key.addEventListener('click', showLocalNewProducts);
  ($('#openConnectedProductDrafts') ?? $('#globalSearchStatus'))?.after(key);
  return key.isConnected ? key : null;
}

function draw(text: string): void {
  const key = listKey();
  if (key?.textContent !== text) key?.replaceChildren(text);
  key?.classList.toggle('hidden', text === '');
}

async function drawNumber(): Promise<void> {
  const key = scopeKey();
  if (!key) {
    draw('');
    return;
  }
  const isSameScope = holdCurrent(scopeKey);
  try {
    const drafts = await localNewProductJournal().list();
    if (!isSameScope()) return;
    const waiting = drafts.filter(({ status }) => status !== 'synced');
    draw(waiting.length > 0 ? `本机新商品（${count(waiting.length)} 件） · 查看待同步资料` : '');
    void offerSync(waiting);
  } catch {
    if (isSameScope()) draw('本机新商品读不出来，请点这里再试');
  }
}

/** The database couldn't be reached since the last question, or the page has just been opened. */
let wasAway = true;

/** Whoever is in the middle of something is asked afterwards. */
const mayAsk = (): boolean =>
  localNewProductSyncConnection().ready &&
  currentCatalogFailure() === null &&
  !isEditorOpen() &&
  !isListOpening() &&
  !lastOpenDialog();

async function offerSync(waiting: readonly OfflineNewProductDraft[]): Promise<void> {
  const number = waiting.filter(isWaiting).length;
  if (localNewProductSyncConnection().reconnect) wasAway = true;
  if (!wasAway || number === 0 || !mayAsk()) return;
  wasAway = false;
  // Its computer may answer while the database on it doesn't.
  const isBack = await services.verifyDatabaseBackupConnection().catch(() => false);
  if (!isBack || !mayAsk()) {
    wasAway = true;
    return;
  }
  const isWanted = await services.showVarnoConfirm({
    icon: '新',
    title: '商品数据库已经连上',
    message: `没有连接时新建的 ${count(number)} 件商品还在这台设备上。`,
    confirmText: '全部同步',
    cancelText: '稍后',
  });
  if (!isWanted) return;
  await openLocalNewProducts();
  await syncAll(true);
}

let isReading = false;
let isOutdated = false;

/** Drawn with every change of the connection: one reading at a time, and one more after the last change. */
export function renderLocalNewProducts(): void {
  drawList();
  keepOfflineLists();
  isOutdated = true;
  if (!isReading) void readAll();
}

async function readAll(): Promise<void> {
  isReading = true;
  while (isOutdated) {
    isOutdated = false;
    await drawNumber();
  }
  isReading = false;
}
