/*
 * Opens the editor that fits a promotion's type and brings it the shop's products once they have
 * been read. The editor stands open before the products arrive; a failed read leaves an alert in
 * it, whose button reads again and waits in the same way. After a save the directory is read by
 * force, and the list is asked to show the activity it didn't hold before.
 */
import type { PromotionType } from '../../../contract/promotions';
import { connectionErrorText } from '../../core/connection-errors';
import { html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { isPhoneLayout } from '../../ui/phone-layout';
import { isOfPresentShop, writablePromotions } from '../access';
import type { PromotionEditorOptions, RuleEditorElement } from '../inner-services';
import { phonePage } from '../kit/phone-page';
import { promotionLists } from '../lists';
import { openMixedQuantityEditor } from '../mixed/editor';
import { refreshProductPickers } from '../picker/picker';
import { openPromotionRuleEditor } from '../rule-editor/editor';
import { loadPromotionCatalogProducts } from './catalogue';
import { showNewActivity } from './list';
import { reading } from './reading';
import { promotionsPage } from './views';

/** Beside the page, which may be hidden behind the editor or not be open at all. */
function hostBesidePage(): HTMLElement {
  const known = document.getElementById('promotionEditorHost');
  if (known) return known;
  const host = document.createElement('div');
  host.id = 'promotionEditorHost';
  document.body.append(host);
  return host;
}

export function openPromotionEditor(type: PromotionType, options: PromotionEditorOptions = {}): void {
  const page = promotionsPage();
  const returnHost = options.host ?? page;
  // Not awaited: the read goes on by itself, while this call goes by what may be written right
  // now.
  if (!isOfPresentShop()) void services.loadPromotionDirectory();
  const directory = writablePromotions();
  if (!directory || !returnHost || phonePage.current) return;
  // Asked for before the editor is built, so that reading and opening overlap.
  const products = loadPromotionCatalogProducts();
  const openEditor = type === 'mixed_quantity_price' ? openMixedQuantityEditor : openPromotionRuleEditor;
  const editor = openEditor({
    host: returnHost === page && !isPhoneLayout() ? page : hostBesidePage(),
    type,
    rule: options.rule,
    scope: directory,
    onSaved: async (message) => {
      options.onSaved?.();
      reading.savedNotice = message ?? '活动已保存。';
      // Taken before the forced read replaces the rules. With ids 1 and 2 known and 1, 2 and 3
      // read, 3 is the new one.
      const known = new Set(promotionLists.rules.map(({ id }) => id));
      await services.loadPromotionDirectory({ force: true });
      editor.restoreReturnScroll?.();
      showNewActivity(known);
    },
    returnHost,
    product: options.product,
  });
  void bringProducts(editor, products);
}

/** The editor opens at once; names, prices and the search for products come when the shop's products are there. */
async function bringProducts(editor: RuleEditorElement, products: Promise<void>): Promise<void> {
  try {
    await products;
    // The user may have closed the editor while the products were on their way.
    if (!editor.open) return;
    refreshProductPickers(editor);
    // Sent as if the user had typed, so that whatever listens to a barcode field looks again, now
    // with the products there.
    for (const field of editor.querySelectorAll('input[name$="barcode"]')) {
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }
  } catch (error) {
    const alert = document.createElement('p');
    alert.role = 'alert';
    alert.className = 'note';
    const message = connectionErrorText(error) || '商品资料没有读取成功，请重试';
    setHtml(alert, html`${message} <button class="key dense" type="button">重新读取</button>`);
    alert.querySelector('button')?.addEventListener('click', () => {
      // Removed first, or a second failure would leave two alerts.
      alert.remove();
      void bringProducts(editor, loadPromotionCatalogProducts());
    });
    editor.querySelector('.promo-rule-fields')?.append(alert);
  }
}
