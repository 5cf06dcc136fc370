/*
 * Asks in a small dialog which type a new activity shall have, and opens the activity's editor
 * with the product that is loaded at that moment. A choice first reads the product and the
 * directory, then checks that nothing has changed meanwhile and that no other activity stands in
 * the way. Failures are shown in the dialog, which stays open for another try. The barcode and the
 * shop are held from the opening on, so a late answer can't begin an activity for something else.
 */
import type { PromotionType } from '../../../contract/promotions';
import { connectionErrorText } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { editorDialog } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { holdPlace } from '../../core/sessions/product-place';
import type { PromotionProduct } from '../inner-services';
import { PROMOTION_TABS, PROMOTION_TYPE_NAMES, promotionArt } from '../kinds';
import { findPromotionConflict } from '../kit/activities';
import { readPromotionProduct } from '../kit/read-product';
import { loadedProduct, requireWritablePromotions } from './product-entry';

/** The product that was open when the user asked for a new activity. */
interface Origin {
  readonly host: HTMLDialogElement;
  readonly barcode: string;
  readonly isSame: CurrencyTest;
}

/** Everything that must be sure before an activity is begun with the product; throws what is in its way. */
async function readForActivity(type: PromotionType, { barcode, isSame }: Origin): Promise<PromotionProduct> {
  // Both reads run side by side, and the failure of either ends the attempt. The checks below use
  // the shared state that the second one fills, so they must come after it.
  const [product] = await Promise.all([readPromotionProduct(barcode), services.loadPromotionDirectory()]);
  if (!isSame()) throw new Error('商品已经换了，请关闭后再选');
  requireWritablePromotions();
  // An order_total activity is not bound to products, so being in another activity is no
  // hindrance.
  const conflict = type === 'order_total' ? null : findPromotionConflict([barcode]);
  if (conflict) throw new Error(`已在${PROMOTION_TYPE_NAMES[conflict.type]}「${conflict.name}」中，请在那里修改`);
  return product;
}

function openActivity(type: PromotionType, { host, barcode, isSame }: Origin, product: PromotionProduct): void {
  const onSaved = (): void => {
    // Saving may come long after the opening. The summary is refreshed only if the same product is
    // still shown in the open editor.
    if (host.open && isSame()) void services.updatePosEditorPromotionSummary('edit', barcode);
  };
  services.openPromotionEditor(type, { product, host, onSaved });
}

function typeKey({ type, shortName }: (typeof PROMOTION_TABS)[number]): Markup {
  const note = type === 'order_total' && html`<small>不限商品</small>`;
  const art = rawHtml(promotionArt(type)?.outerHTML ?? '');
  return html`<button class="key" type="button" data-promotion-kind="${type}">${art}<b>${shortName}</b>${note}</button>`;
}

function buildChooser(): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame promo-types';
  dialog.setAttribute('aria-labelledby', 'promotionTypesTitle');
  setHtml(
    dialog,
    html`<div class="choice-card">
        <header>
          <h2 id="promotionTypesTitle">新建哪种活动？</h2>
          <button class="key bare close-sign" type="button" aria-label="关闭">×</button>
        </header>
        <div class="promo-type-list">${PROMOTION_TABS.map(typeKey)}</div>
        <p class="promo-types-status" role="status" data-about-field></p>
      </div>`,
  );
  dialog.querySelector('.close-sign')?.addEventListener('click', () => dialog.close());
  return dialog;
}

/** Of which type the new activity for the open product is. */
export function openTypeChooser(): void {
  const [host, barcode] = [editorDialog(), loadedProduct()];
  // The chooser is appended to the host, so finding one there means that a second press must not
  // open another.
  if (!host?.open || !barcode || host.querySelector('.promo-types')) return;
  const [isSameProduct, isSameShop] = [holdCurrent(loadedProduct), holdPlace()];
  const origin: Origin = { host, barcode, isSame: () => isSameProduct() && isSameShop() };
  const dialog = buildChooser();
  const status = dialog.querySelector('[role="status"]');
  const keys = [...dialog.querySelectorAll<HTMLButtonElement>('[data-promotion-kind]')];
  const show = (text: string, isReading: boolean): void => {
    status?.replaceChildren(text);
    status?.classList.toggle('bad', !isReading);
    dialog.ariaBusy = String(isReading);
    // No second type can be chosen while the first is being read; a failure frees the keys again.
    for (const key of keys) key.disabled = isReading;
  };
  const choose = async (type: PromotionType): Promise<void> => {
    show('正在读取活动…', true);
    try {
      const product = await readForActivity(type, origin);
      // The user may have closed the chooser during the read, which counts as giving up.
      if (!dialog.open) return;
      dialog.close();
      openActivity(type, origin, product);
    } catch (error) {
      show(connectionErrorText(error) || '活动读取失败，请重试', false);
    }
  };
  // Keys and types are paired by position, which holds because the keys were built from the same
  // list in the same order.
  for (const [index, { type }] of PROMOTION_TABS.entries()) keys[index]?.addEventListener('click', () => choose(type));

  const closeWithProduct = (): void => dialog.close();
  host.addEventListener('close', closeWithProduct);
  dialog.addEventListener('close', () => {
    // The host outlives the chooser, so its listener must go, or one would be left behind by each
    // chooser.
    host.removeEventListener('close', closeWithProduct);
    dialog.remove();
  });
  host.append(dialog);
  dialog.showModal();
}
