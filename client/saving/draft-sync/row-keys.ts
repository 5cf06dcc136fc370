/*
 * Carries out the keys on the rows of kept changes. One click handler finds the key, and the key's
 * data attributes name the action and the draft. The lease is verified and the draft looked up
 * afresh before anything is done, so a row drawn earlier can't act on an outdated status. Checking
 * and discarding run inside whileBusy, while a sync enters it by itself.
 */
import { connectionErrorText } from '../../core/connection-errors';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { services } from '../../core/services';
import { draftScopeKey } from '../drafts/store';
import type { OfflineProductDraftScope } from '../services';
import { leaseVerified } from './access';
import { isSyncBusy, renderOfflineProductDraftCard, sayMeanwhile, whileBusy } from './card';
import { checkUnknownOfflineProductDraft } from './result-check';
import { draftName } from './rows';
import { runOfflineProductSync } from './run';

/** What the keys of the kept changes do. */

function sendBack(scope: OfflineProductDraftScope, draft: OfflineProductDraft): void {
  services.markOfflineProductDraft(scope, draft, 'pending');
  sayMeanwhile('已放回待同步，请点“同步”。');
  renderOfflineProductDraftCard();
}

async function discard(scope: OfflineProductDraftScope, draft: OfflineProductDraft): Promise<void> {
  const isConfirmed = await services.showVarnoConfirm({
    icon: '删',
    title: '放弃手机上的修改？',
    message: `“${draftName(draft)}”在手机上的修改会删掉，商品数据库里的资料不变。`,
    confirmText: '放弃修改',
    cancelText: '保留',
    focusCancel: true,
  });
  if (!isConfirmed) return;
  // The dialog may have stood open for long, so the lease is verified again. If database, user or
  // device changed meanwhile, the keys differ and nothing is removed.
  await leaseVerified();
  if (draftScopeKey() === draftScopeKey(scope)) services.removeOfflineProductDraft(scope, draft);
}

async function press({ draftAction, barcode = '', requestId = '' }: DOMStringMap): Promise<void> {
  await leaseVerified();
  // Another press may have started work while the lease was being verified, so the test in
  // pressDraftKey isn't enough.
  if (isSyncBusy()) return;
  if (draftAction === 'sync') return runOfflineProductSync(barcode, requestId);
  const scope = services.offlineProductDraftScope();
  // Barcode and request id must both match, as a product can have drafts from different saves.
  const draft = services
    .offlineProductDrafts(scope)
    .find((kept) => kept.barcode === barcode && kept.request_id === requestId);
  if (!scope || !draft) return;
  if (draftAction === 'discard') await whileBusy(() => discard(scope, draft));
  else if (draftAction === 'check' && draft.status === 'unknown')
    await whileBusy(() => checkUnknownOfflineProductDraft(scope, draft));
  else if (draftAction === 'requeue' && draft.status === 'conflict') sendBack(scope, draft);
}

export function pressDraftKey({ target }: Event): void {
  // The click may land on something inside the button, so the key is sought upwards from there.
  const key = target instanceof Element ? target.closest<HTMLElement>('[data-draft-action]') : null;
  if (!key || isSyncBusy()) return;
  press(key.dataset).catch((error: unknown) => sayMeanwhile(`没有完成：${connectionErrorText(error)}`));
}
