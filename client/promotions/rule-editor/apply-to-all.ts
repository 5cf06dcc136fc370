/*
 * Opens a modal dialog in which one set of quantity discounts is typed and then written over that
 * of each product. The products are reached through their `readers`, whose `replace` changes the
 * fields in the editor.
 */
import { html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { createTierRows, type TierReader } from '../tiers/rows';

/** One list of discounts for every product of the activity. Nothing is saved by it. */
export function applyTiersToAll(editor: HTMLElement, readers: readonly TierReader[]): void {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame promo-apply-to-all';
  dialog.ariaLabel = '统一设置';
  setHtml(
    dialog,
    html`<h2>统一设置</h2>
      <p>全部 ${readers.length} 款商品都用这些折扣，原来填的会换掉。</p>
      <p class="promo-rule-error" role="alert"></p>
      <footer>
        <button class="key" type="button">取消</button>
        <button class="key main" type="button">应用到全部商品</button>
      </footer>`,
  );
  const [error, footer] = [dialog.querySelector('.promo-rule-error'), dialog.querySelector('footer')];
  const [cancel, apply] = dialog.querySelectorAll('button');
  // Nothing has been added to the page yet, so leaving here has no trace.
  if (!error || !footer || !cancel || !apply) return;
  const tiers = document.createElement('div');
  error.before(tiers);
  const read = createTierRows(tiers, 'quantity_discount', undefined, footer, false);

  cancel.addEventListener('click', () => dialog.close());
  apply.addEventListener('click', () => {
    try {
      // Read once before the loop: if this throws, no product has been changed, and the dialog
      // stays open with the message.
      const common = read();
      for (const { replace } of readers) replace(common);
      dialog.close();
    } catch (failure) {
      error.textContent = errorMessage(failure);
    }
  });
  // Cancel, apply and the Escape key all end in this event, so closed dialogs don't pile up in the
  // editor.
  dialog.addEventListener('close', () => dialog.remove());
  // Must come before `showModal`, which throws for a dialog outside the document.
  editor.append(dialog);
  dialog.showModal();
}
