import type { PosProductMetadata } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { blank } from '../../ui/look/blank';
import { count } from '../../ui/numbers/amounts';
import { setWorking } from '../../ui/working-button';
import { localNewProductJournal, scopeKey } from '../new-product-journal/page-journal';
import type { OfflineNewProductDraft } from '../new-products/services';
import { localNewProductPreview } from './card';
import { isWaiting } from './card-texts';
import { localNewProductSyncConnection } from './connection';

/** The list of products that were created without the database: a page of its own, on the phone as on the desktop. */

type Draft = OfflineNewProductDraft;

interface OpenList {
  dialog: HTMLDialogElement;
  /** Whose products they are. */
  scopeKey: string;
  drafts: Draft[];
  metadata: PosProductMetadata | null;
}

const texts = {
  noScope: '这台设备现在不能新建商品，请联网后再试',
  outdated: '账号、授权或商品数据库已变化，列表已关闭；商品仍保留',
  none: '没有待同步的新商品',
  noneToSync: '没有可以直接同步的商品，请逐件核对',
};

let list: OpenList | null = null;

const part = <T extends HTMLElement>(selector: string): T | null => list?.dialog.querySelector<T>(selector) ?? null;

/** The list belongs to whoever works here now. */
export const isListCurrent = (): boolean => list !== null && list.scopeKey === scopeKey();

export function requireCurrentList(): void {
  if (isListCurrent()) return;
  list?.dialog.close();
  list?.dialog.replaceChildren();
  list = null;
  throw new Error(texts.outdated);
}

export const isSyncBusy = (): boolean => list?.dialog.dataset.syncBusy === 'true';
export const shownDrafts = (): readonly Draft[] => list?.drafts ?? [];

/** In the list's status line; whoever has closed the list hears of it all the same. */
export function say(text: string, isError = false): void {
  if (!list?.dialog.open) services.notice(text, isError);
  part('#localNewProductsStatus')?.replaceChildren(text);
}

const markup = html`<header class="dialog-head">
    <h2 id="localNewProductsTitle">本机新商品</h2>
    <span class="note" id="localNewProductsCount"></span>
    <span class="spring"></span>
    <button class="key bare close-sign" type="button" data-local-new-close aria-label="关闭">×</button>
  </header>
  <div class="save-page-content">
    <div class="new-products-connection">
      <p id="localNewProductsConnection"></p>
      <button class="key" type="button" data-local-new-reconnect>重新连接</button>
    </div>
    <button class="key main wide" type="button" id="syncAllLocalNewProducts">全部同步</button>
    <p id="localNewProductsStatus" role="status"></p>
    <ul class="pending-saves new-products"></ul>
    <div data-local-new-empty></div>
  </div>`;

function buildDialog(press: (event: MouseEvent) => void): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.id = 'localNewProductsDialog';
  dialog.className = 'dialog-frame save-page';
  dialog.setAttribute('aria-labelledby', 'localNewProductsTitle');
  dialog.addEventListener('click', press);
  document.body.append(dialog);
  return dialog;
}

function drawConnection(): void {
  const { ready, message } = localNewProductSyncConnection();
  const line = part('#localNewProductsConnection');
  if (line?.textContent !== message) line?.replaceChildren(message);
  part('[data-local-new-reconnect]')?.toggleAttribute('hidden', ready);
}

/** While something runs, no other key can be pressed. */
function lockKeys(): void {
  const isBusy = isSyncBusy();
  for (const key of list?.dialog.querySelectorAll('button') ?? []) {
    if (key.dataset.localNewClose === undefined) key.disabled = isBusy;
  }
  const syncAll = part<HTMLButtonElement>('#syncAllLocalNewProducts');
  const number = shownDrafts().filter(isWaiting).length;
  if (!syncAll) return;
  syncAll.disabled = isBusy || number === 0;
  syncAll.hidden = shownDrafts().length === 0;
  if (!isBusy) syncAll.replaceChildren(number > 0 ? `全部同步（${count(number)} 件）` : texts.noneToSync);
}

/** What each card was drawn from: one that says the same stays, with its fold open and a finger on its keys. */
const sources = new WeakMap<Element, string>();

function drawCards({ drafts, metadata }: OpenList): void {
  const cards = part('.new-products');
  if (!cards) return;
  const before = new Map([...cards.children].map((card) => [sources.get(card), card]));
  const after = drafts.map((draft) => {
    const { request_id, status, reason, updated_at } = draft;
    const source = JSON.stringify([request_id, status, reason, updated_at]);
    const known = before.get(source);
    if (known) return known;
    const card = document.createElement('li');
    card.dataset.newProductRow = draft.barcode;
    setHtml(card, localNewProductPreview(draft, metadata));
    sources.set(card, source);
    return card;
  });
  cards.replaceChildren(...after);
}

export function drawList(): void {
  if (!list) return;
  const number = list.drafts.length;
  part('#localNewProductsCount')?.replaceChildren(number > 0 ? `${count(number)} 件` : '');
  drawConnection();
  drawCards(list);
  setHtml(part('[data-local-new-empty]'), number > 0 ? html`` : blank('blank', texts.none));
  lockKeys();
}

/** What became of a product takes its place in the list, and what is done leaves it. */
export function replaceDraft(now: Draft): void {
  if (!list) return;
  const isSame = ({ barcode, request_id }: Draft): boolean => barcode === now.barcode && request_id === now.request_id;
  list.drafts = list.drafts
    .map((draft) => (isSame(draft) ? { ...draft, ...now } : draft))
    .filter(({ status }) => status !== 'synced');
  drawList();
}

export function dropDraft({ barcode }: Draft): void {
  if (!list) return;
  list.drafts = list.drafts.filter((draft) => draft.barcode !== barcode);
  drawList();
}

/** One thing at a time. What goes wrong stands in the list's status line. */
export async function whileBusy(work: () => Promise<void>, key: HTMLButtonElement | null = null): Promise<void> {
  if (!list || isSyncBusy()) return;
  const { dialog } = list;
  dialog.dataset.syncBusy = 'true';
  lockKeys();
  setWorking(key, true);
  try {
    await work();
  } catch (error) {
    say(connectionErrorText(error), true);
  } finally {
    setWorking(key, false);
    delete dialog.dataset.syncBusy;
    drawList();
  }
}

export const closeList = (): void => list?.dialog.close();

let isOpening = false;

/** Somebody has asked for the list: a question that came up now would lie below it, where nobody can answer. */
export const isListOpening = (): boolean => isOpening;

export async function openList(press: (event: MouseEvent) => void): Promise<void> {
  isOpening = true;
  try {
    await showList(press);
  } finally {
    isOpening = false;
  }
}

/** A run that goes on is never drawn anew, but shown again. */
async function showList(press: (event: MouseEvent) => void): Promise<void> {
  const key = scopeKey();
  if (!key) throw new Error(texts.noScope);
  if (!isSyncBusy() || !isListCurrent()) {
    const drafts = await localNewProductJournal().list();
    if (scopeKey() !== key) return;
    const dialog = list?.dialog ?? document.querySelector<HTMLDialogElement>('#localNewProductsDialog');
    list = {
      dialog: dialog ?? buildDialog(press),
      scopeKey: key,
      drafts: drafts.filter(({ status }) => status !== 'synced'),
      metadata: services.offlineNewProductMetadata(),
    };
    setHtml(list.dialog, markup);
    drawList();
  }
  if (list?.dialog.open) return;
  // What sent the user here would lie over the list.
  window.VarnoSaveResultNotices?.dismiss();
  list?.dialog.showModal();
}
