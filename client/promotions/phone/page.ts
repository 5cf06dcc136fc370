import { html, rawHtml, setHtml } from '../../core/dom';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { icon } from '../../ui/look/icons';
import { type PhonePageElement, phonePage } from '../kit/phone-page';
import type { PromotionEditorUi } from '../services';
import { productVisits } from './product-visit';
import { rememberPlace } from './return-place';

/** Asks the editor like the back key of the phone does: while it saves, it stays. */
function goBack(editor: HTMLDialogElement): void {
  if (editor.dispatchEvent(new Event('cancel', { cancelable: true }))) editor.close();
}

function headerFor(editor: HTMLDialogElement, heading: HTMLElement, wayBack: string): HTMLElement {
  const header = document.createElement('header');
  header.className = 'dialog-head promo-editor-page-header';
  setHtml(
    header,
    html`<button class="key bare icon-only promo-editor-page-back" type="button" aria-label="${wayBack}">${rawHtml(icon('back'))}</button>
      <span class="spring"></span>
      <button class="key bare close-sign" type="button" aria-label="关闭">×</button>`,
  );
  for (const button of header.querySelectorAll('button')) button.addEventListener('click', () => goBack(editor));
  const count = editor.querySelector('.preview-product-count');
  header.firstElementChild?.after(heading, ...(count ? [count] : []));
  return header;
}

export const presentPhonePage: PromotionEditorUi['presentPhonePage'] = (editor, heading, _form, returnHost, ruleId) => {
  const place = rememberPlace(returnHost, ruleId);
  const opener = document.activeElement;
  const visits = productVisits(editor, returnHost);
  const page: PhonePageElement = Object.assign(editor, {
    editProduct: visits.editProduct,
    restoreReturnScroll: () => {
      if (!editor.open) place.restore();
    },
  });
  const isOverProduct = returnHost instanceof HTMLDialogElement;
  heading.tabIndex = -1;
  editor.classList.add('dialog-frame', 'fills-phone', 'promo-editor-page');
  editor.prepend(headerFor(editor, heading, isOverProduct ? '返回商品' : '返回活动列表'));

  const closed = new AbortController();
  const closeWithHost = (): void => {
    if (!visits.isAway()) editor.close();
  };
  returnHost.addEventListener('close', closeWithHost, { signal: closed.signal });
  // At the second Escape in a row the browser closes a dialog without asking it.
  const takeEscape = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented || lastOpenDialog() !== editor) return;
    event.preventDefault();
    goBack(editor);
  };
  document.addEventListener('keydown', takeEscape, { signal: closed.signal });
  editor.addEventListener(
    'close',
    () => {
      closed.abort();
      if (phonePage.current?.editor === page) phonePage.current = null;
      place.restore();
      // The browser does it by itself, but not after a visit to a product.
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
      visits.leave();
    },
    { signal: closed.signal },
  );

  phonePage.current = { editor: page, returnHost };
  editor.showModal();
  // A field would open the phone's keyboard over the half of what the user came to see.
  heading.focus({ preventScroll: true });
};
