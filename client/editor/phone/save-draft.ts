import { editorForm, modeOf, setEditorStatus } from '../../core/navigation/product-editor';
import { fieldsWithheldIn } from '../../core/rights/guarded-fields';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { OfflineProductDraftContext } from '../../saving/services';
import { keptOnPhone } from '../../ui/save-results/kept-on-phone';
import { listOfChosenCategory } from '../choices/category-binding';
import { readProductInput } from '../save/product-input';
import { messageOf, refuseSave } from '../save/session';
import type { CopiedProduct, ProductInput } from '../services';
import { keepDraft, keptDraft } from './draft-store';

/** Keeps what was changed in the open product on the phone, until the database can be asked. */

type Changes = Record<string, unknown>;

/** Fails when a changed category isn't bound to the list that it was chosen from. */
function offlinePosProductDraftChanges(base: CopiedProduct, values: Changes, form: HTMLFormElement): Changes {
  const drafts = window.VarnoOfflineProductDrafts;
  if (!drafts) throw new Error('页面还没有准备好，请稍后再保存');
  const changes = drafts.changedFields({ ...base }, values);
  const list = listOfChosenCategory(form);
  return list ? drafts.bindCategoryChanges(changes, list) : changes;
}

/** What a kept change can't hold must not be lost without a word. */
function requireKeepable({ details, stock }: ProductInput, base: CopiedProduct): void {
  const sameText = (one: unknown, other: unknown): boolean => String(one ?? '') === String(other ?? '');
  const isSameContent = sameText(details.net_quantity, base.net_quantity) && sameText(details.net_unit, base.net_unit);
  if (stock.change !== 0 || !isSameContent) throw new Error('库存和净含量要连接电脑后才能改，请先清空再保存');
}

function changesOf(form: HTMLFormElement, base: CopiedProduct, context: OfflineProductDraftContext): Changes {
  const input = readProductInput(base);
  if (!input) return {};
  requireKeepable(input, base);
  // Of what this device may not see it can't change anything either.
  const withheld = fieldsWithheldIn(base, context.lease.permissions);
  const values = Object.entries({ ...input.fields, ...input.details }).filter(([name]) => !withheld.has(name));
  return offlinePosProductDraftChanges(base, Object.fromEntries(values), form);
}

/** The product whose copy the editor shows; null when something else is open by now. */
function copyInForm(form: HTMLFormElement): CopiedProduct | null {
  const { offlineProductBase: base } = state;
  return base && modeOf(form) === 'edit' && base.barcode === form.dataset.barcode ? base : null;
}

export async function saveOfflinePosProductDraft(): Promise<boolean> {
  const form = editorForm();
  const context = services.offlineProductDraftContext();
  const base = form && copyInForm(form);
  if (!form || !context || !base) {
    setEditorStatus('手机的离线授权或商品资料变了，请关闭后重新打开商品');
    return false;
  }
  if (!services.validatePosEditorForm(form)) return false;
  let changes: Changes;
  try {
    changes = changesOf(form, base, context);
  } catch (error) {
    setEditorStatus(messageOf(error));
    return false;
  }
  return Object.keys(changes).length > 0 ? keep(context, base.barcode, changes) : forget(context, base.barcode);
}

function keep(context: OfflineProductDraftContext, barcode: string, changes: Changes): boolean {
  try {
    keepDraft(context, barcode, changes);
  } catch (error) {
    refuseSave(`手机没有存下修改：${messageOf(error)}`);
    return false;
  }
  return finish(keptOnPhone.saved);
}

/** Who puts everything back as it was doesn't want the earlier change sent either. */
function forget(context: OfflineProductDraftContext, barcode: string): boolean {
  const draft = keptDraft(context, barcode);
  if (draft?.status !== 'pending') {
    setEditorStatus('没有改动，不用保存');
    return false;
  }
  try {
    services.removeOfflineProductDraft(context, draft);
  } catch (error) {
    refuseSave(`原来的修改没有撤销：${messageOf(error)}`);
    return false;
  }
  return finish(keptOnPhone.takenBack);
}

function finish(message: string): true {
  services.notice(message);
  services.renderOfflineProductDraftCard();
  window.VarnoProductSaveQueueUI?.refreshPending();
  window.VarnoProductBackgroundSave?.settle();
  services.closePosProductEditor();
  return true;
}
