/*
 * Builds the dialog that previews exported pictures and hands back the elements its user has to
 * work with. The markup is written into a new dialog element first, then each part is looked up in
 * it by its data attribute. The dialog is neither attached to the page nor given listeners here;
 * Preview does both in its constructor.
 */
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

export interface PreviewDialog {
  readonly dialog: HTMLDialogElement;
  readonly picture: HTMLImageElement;
  readonly page: HTMLElement;
  readonly message: HTMLElement;
  readonly previous: HTMLButtonElement;
  readonly next: HTMLButtonElement;
  readonly save: HTMLButtonElement;
  readonly saveAll: HTMLButtonElement;
  readonly close: HTMLButtonElement;
}

export function buildPreviewDialog(): PreviewDialog {
  const dialog = document.createElement('dialog');
  dialog.id = 'calculatorExportPages';
  dialog.className = 'dialog-frame calculator-pictures';
  dialog.setAttribute('aria-label', '计算表格图片预览');
  // Without the motion service the comparison is with undefined, so the dialog falls back to
  // reduced motion.
  dialog.dataset.motion = window.VarnoMotion?.getState().mode === 'standard' ? 'standard' : 'reduced';
  setHtml(
    dialog,
    html`<header class="dialog-head">
        <h2>图片预览</h2>
        <button class="key bare icon-only" type="button" data-export-close aria-label="关闭">${rawHtml(icon('close'))}</button>
      </header>
      <div class="calculator-pictures-view" tabindex="0" role="group" aria-label="当前页"><img alt="计算表格"></div>
      <p class="calculator-pictures-message" data-export-message aria-live="polite"></p>
      <footer>
        <button class="key icon-only" type="button" data-export-prev aria-label="上一页">${rawHtml(icon('left'))}</button>
        <span data-export-page></span>
        <button class="key icon-only" type="button" data-export-next aria-label="下一页">${rawHtml(icon('right'))}</button>
        <button class="key" type="button" data-export-save-all>全部保存</button>
        <button class="key main" type="button" data-export-save>保存</button>
      </footer>`,
  );
  // A part missing from the markup fails while the dialog is being built, not at a later click.
  // This is why the returned fields need no null checks, and why a data attribute renamed above
  // must be renamed in its selector too.
  const find = <T extends Element>(selector: string): T => {
    const part = dialog.querySelector<T>(selector);
    if (!part) throw new Error(`The preview has no ${selector}.`);
    return part;
  };
  return {
    dialog,
    picture: find('img'),
    page: find('[data-export-page]'),
    message: find('[data-export-message]'),
    previous: find('[data-export-prev]'),
    next: find('[data-export-next]'),
    save: find('[data-export-save]'),
    saveAll: find('[data-export-save-all]'),
    close: find('[data-export-close]'),
  };
}
