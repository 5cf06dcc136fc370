/*
 * Holds the content of the dialog for a credential's date, whose code finds its parts by these
 * ids, classes and data attributes.
 */
import { html, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

/**
 * Both cancel keys share an attribute, so one closing selector serves them. The field for the date
 * itself is prepended to the entry row by the dialog.
 */
export const credentialDateMarkup = html`<header class="dialog-head">
    <h2 id="credentialDateTitle"></h2>
    <span class="spring"></span>
    <button class="key bare icon-only" type="button" data-credential-cancel aria-label="关闭">${rawHtml(icon('close'))}</button>
  </header>
  <div class="credential-date-entry">
    <label class="credential-validity">有效期<input type="text" inputmode="numeric" maxlength="6" autocomplete="off" data-credential-days>天</label>
  </div>
  <section class="credential-date-calendar" aria-label="日历"></section>
  <p class="credential-date-error" role="alert" hidden></p>
  <footer>
    <button class="key" type="button" data-credential-cancel>取消</button>
    <button class="key main" type="button" data-credential-confirm>确定</button>
  </footer>`;
