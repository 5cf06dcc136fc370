/*
 * Turns a click in the list of new products into work on one draft or on the whole list. The
 * dialog hands its clicks to `press`, which finds the draft by the barcode on its row and the
 * action by the button's data attribute. That work runs inside `whileBusy`, so one job runs at a
 * time and whatever it throws ends up in the status line. Sending ends in `sendOne` or `sendAll`,
 * while the shown drafts and the busy mark belong to the list module.
 */
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { localNewProductJournal } from '../new-product-journal/page-journal';
import type { OfflineNewProductDraft } from '../new-products/services';
import { isWaiting, type NewProductAction, newProductActions, stepName } from './card-texts';
import { askAboutConflict } from './comparison';
import { ensureLocalNewProductConnection, localNewProductSyncConnection } from './connection';
import { closeList, dropDraft, openList, requireCurrentList, say, shownDrafts, whileBusy } from './list';
import { readTakenProduct, type Send, sendAll, sendOne } from './sending';

/** What the keys of the list of new products do. */

type Draft = OfflineNewProductDraft;

const nameOf = ({ product, barcode }: Draft): string => `${product.name}（${barcode}）`;

/** Also beside the database: a product that it has refused must be put right somewhere. */
async function edit(draft: Draft): Promise<void> {
  // A failed read throws before the list is closed, so the user still sees the error there.
  if (localNewProductSyncConnection().ready) await services.loadPosProductMetadata({ force: true });
  closeList();
  await services.openOfflineNewProduct(draft.barcode);
}

async function discard(draft: Draft): Promise<void> {
  const isConfirmed = await services.showVarnoConfirm({
    icon: '删',
    title: '放弃这件新商品？',
    message: `${nameOf(draft)}在这台设备上填的内容会删掉，电脑里的商品不变。`,
    confirmText: '放弃',
    cancelText: '保留',
    focusCancel: true,
  });
  if (isConfirmed) await remove(draft);
  else say('商品仍保留。');
}

async function remove(draft: Draft): Promise<void> {
  // The account or database may have changed while the question stood open; this throws before
  // anything is deleted.
  requireCurrentList();
  // The journal goes first: if it fails, the card stays in the list and matches what is still
  // stored.
  await localNewProductJournal().remove(draft);
  dropDraft(draft);
  say(`已放弃“${draft.product.name}”。`);
  services.renderLocalNewProducts();
}

interface Question {
  title: string;
  message: string;
  confirmText: string;
}

async function ask(question: Question): Promise<boolean> {
  const isConfirmed = await services.showVarnoConfirm({ icon: '新', cancelText: '取消', ...question });
  if (!isConfirmed) say('没有同步，商品仍保留。');
  return isConfirmed;
}

async function askAndSend(draft: Draft, how: Send, question: Question): Promise<void> {
  // Connects before asking, so nobody confirms something that can't be sent. `sendOne` checks
  // again, as the answer may take long.
  await ensureLocalNewProductConnection();
  if (await ask(question)) await sendOne(draft, how);
}

/** The database's own product is only looked at. */
async function compare(draft: Draft): Promise<void> {
  await ensureLocalNewProductConnection();
  const taken = await readTakenProduct(draft);
  // Gone again: the journal lets the product be sent anew.
  const answer = taken ? await askAboutConflict(draft, taken) : 'same';
  // Any answer but these two leaves the draft as it is. Discarding from here skips the question in
  // `discard`.
  if (answer === 'same') await sendOne(draft, 'settle');
  else if (answer === 'discard') await remove(draft);
}

/**
 * The names are also the ends of the buttons' attributes: `press` matches `data-local-new-skip` to
 * `skip`.
 */
const actions: Record<NewProductAction, (draft: Draft) => Promise<void>> = {
  edit,
  discard,
  compare,
  check: (draft) => sendOne(draft, 'recheck'),
  sync: (draft) =>
    askAndSend(draft, 'submit', {
      title: '同步到商品数据库？',
      message: `将在电脑里新建 ${nameOf(draft)}？`,
      confirmText: '同步',
    }),
  continue: (draft) =>
    askAndSend(draft, 'resumePostCreate', {
      title: '继续同步？',
      message: `核对并继续同步 ${nameOf(draft)}`,
      confirmText: '继续同步',
    }),
  skip: (draft) =>
    askAndSend(draft, 'giveUpStep', {
      title: `不补${stepName(draft)}了？`,
      message: `${nameOf(draft)}已经建到电脑，${stepName(draft)}以后可以打开商品再补。`,
      confirmText: '不补了',
    }),
};

/** `isAsked` after a question that named their number. */
export async function syncAll(isAsked = false): Promise<void> {
  const number = shownDrafts().filter(isWaiting).length;
  // With nothing waiting it ends before the busy mark is set or a connection is tried.
  if (number === 0) return;
  await whileBusy(async () => {
    await ensureLocalNewProductConnection();
    const question = { title: '全部同步？', message: `将在电脑里新建 ${number} 件商品。`, confirmText: '全部同步' };
    if (isAsked || (await ask(question))) await sendAll();
  });
}

async function reconnect(): Promise<void> {
  say('正在重新连接商品数据库…');
  await ensureLocalNewProductConnection(true);
  say('商品数据库已连接。');
}

function press({ target }: MouseEvent): void {
  const key = target instanceof Element ? target.closest('button') : null;
  // `whileBusy` disables the buttons except the close key, so the list can be closed during a run.
  if (!key || key.disabled) return;
  const { localNewClose, localNewReconnect } = key.dataset;
  if (localNewClose !== undefined) closeList();
  else if (localNewReconnect !== undefined) void whileBusy(reconnect, key);
  else if (key.id === 'syncAllLocalNewProducts') void syncAll();
  const barcode = key.closest<HTMLElement>('[data-new-product-row]')?.dataset.newProductRow;
  // A button outside the rows has no barcode, so no draft is found and nothing more happens.
  const draft = shownDrafts().find((shown) => shown.barcode === barcode);
  const action = newProductActions.find((name) => key.matches(`[data-local-new-${name}]`));
  if (draft && action) void whileBusy(() => actions[action](draft), key);
}

export const openLocalNewProducts = (): Promise<void> => openList(press);

/** For the key in the inquiry. */
export function showLocalNewProducts(): void {
  openLocalNewProducts().catch(showFailure);
}
