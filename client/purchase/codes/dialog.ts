/*
 * Builds the dialog for the suppliers' tables and controls what can be pressed in it.
 * catalogDialog makes it on the first call and hands out the same parts afterwards, so
 * tellCatalogs and setBusy work on one set of elements. setBusy also keeps catalogs.isBusy, which
 * the buttons on the page go by.
 */
import { html, setHtml } from '../../core/dom';
import { type CatalogRun, catalogs } from './run';

/** The dialog itself, and what can be pressed in it while a step runs. */

interface CatalogDialog {
  readonly dialog: HTMLDialogElement;
  readonly hint: HTMLElement;
  readonly status: HTMLElement;
  readonly list: HTMLElement;
  readonly close: HTMLButtonElement;
  readonly refresh: HTMLButtonElement;
  readonly pause: HTMLButtonElement;
}

/**
 * Kept for good, since a second dialog would bring the same ids into the page again.
 */
let built: CatalogDialog | null = null;

export function catalogDialog(): CatalogDialog {
  built ??= build();
  return built;
}

function build(): CatalogDialog {
  const dialog = document.createElement('dialog');
  dialog.id = 'supplierCatalogDialog';
  dialog.className = 'dialog-frame supplier-catalog-dialog';
  dialog.setAttribute('aria-labelledby', 'supplierCatalogTitle');
  setHtml(
    dialog,
    html`<header class="dialog-head">
        <h2 id="supplierCatalogTitle">下载内部码</h2>
        <button class="key bare close-sign" type="button" id="supplierCatalogClose" aria-label="关闭供方码下载">×</button>
      </header>
      <p class="supplier-catalog-hint"></p>
      <div class="supplier-catalog-bar">
        <button class="key" type="button" id="supplierCatalogRefresh">更新供应商列表</button>
        <p id="supplierCatalogStatus" role="status" aria-live="polite"></p>
        <button class="key" type="button" id="supplierCatalogPause" hidden>暂停</button>
      </div>
      <div class="supplier-catalog-list"></div>
      <p class="note supplier-catalog-note">手工填写的货号不会被替换；有几种包装的商品，请在商品编辑里选择。</p>`,
  );
  document.body.append(dialog);
  const find = <T extends HTMLElement>(selector: string): T => {
    const found = dialog.querySelector<T>(selector);
    // Fails while building if the markup and the selectors no longer fit, and not later at some
    // null field.
    if (!found) throw new Error(`The dialog lacks ${selector}.`);
    return found;
  };
  return {
    dialog,
    hint: find('.supplier-catalog-hint'),
    status: find('#supplierCatalogStatus'),
    list: find('.supplier-catalog-list'),
    close: find('#supplierCatalogClose'),
    refresh: find('#supplierCatalogRefresh'),
    pause: find('#supplierCatalogPause'),
  };
}

export function tellCatalogs(text: string, isFailure = false): void {
  const { status } = catalogDialog();
  status.textContent = text;
  // An ordinary message also takes away the mark of an earlier failure.
  status.classList.toggle('bad', isFailure);
}

/** One step at a time; whatever can be paused says so. */
export function setBusy(run: CatalogRun, isBusy: boolean, canPause = true): void {
  const { close, refresh, pause, list } = catalogDialog();
  catalogs.isBusy = isBusy;
  // Cleared at the start and at the end of a step, so an old request to pause can't stop the next
  // one.
  run.pauseRequested = false;
  close.disabled = isBusy;
  refresh.disabled = isBusy;
  pause.hidden = !isBusy || !canPause;
  pause.disabled = false;
  for (const button of list.querySelectorAll('button')) {
    // Empty for a button that was drawn during the step; such a button keeps the state it was
    // drawn with.
    const { catalogWasDisabled } = button.dataset;
    if (isBusy) {
      // Remembers the state from before the lock: a key that was disabled is stored as "true" and
      // stays disabled afterwards. Locking the same buttons twice in a row would store the lock
      // itself, so a release belongs in between.
      button.dataset.catalogWasDisabled = String(button.disabled);
      button.disabled = true;
    } else if (catalogWasDisabled) button.disabled = catalogWasDisabled === 'true';
  }
}
