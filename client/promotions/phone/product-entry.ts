import type { PromotionDirectory } from '../../../contract/promotions';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { holdPlace } from '../../core/sessions/product-place';
import { currentPromotionScope, promotionAccess, writablePromotions } from '../access';
import { phonePage } from '../kit/phone-page';

/** From a product's editor to its activities. */

/** The existing product in the editor, once it has been read; else empty. */
export function loadedProduct(): string {
  const { mode, productLoaded, barcode = '' } = editorForm()?.dataset ?? {};
  return mode === 'edit' && productLoaded === 'true' ? barcode : '';
}

/** The shop's activities, which may be changed; throws why they may not. */
export function requireWritablePromotions(): PromotionDirectory {
  // The product was opened from an activity, which waits for it.
  if (phonePage.current) throw new Error('有一个活动正在编辑，关闭这件商品就回到那里');
  const directory = writablePromotions();
  if (!directory) throw new Error(promotionAccess.failure || '这个账号只能查看活动，需要修改请联系店主');
  return directory;
}

const openProductPromotion: NonNullable<Window['VarnoOpenProductPromotion']> = async (ruleId, host, onSaved, read) => {
  const isSameShop = holdPlace();
  const isWanted = (): boolean => host instanceof HTMLDialogElement && host.open && isSameShop();
  if (!isWanted()) return;
  const isUsable =
    read?.scope === currentPromotionScope() &&
    read.directory.can_manage &&
    read.directory.resource_id &&
    read.directory.database_fingerprint;
  if (read && isUsable) services.adoptPromotionDirectory(read.directory, read.scope);
  else await services.loadPromotionDirectory();
  if (!isWanted() || !(host instanceof HTMLDialogElement)) return;
  const rule = requireWritablePromotions().items.find(({ id }) => String(id) === String(ruleId));
  if (!rule) throw new Error('没有找到这个活动，可能已经删除');
  services.openPromotionEditor(rule.type, { rule, host, onSaved });
};

export function startProductPromotions(): void {
  window.VarnoOpenProductPromotion = openProductPromotion;
}
