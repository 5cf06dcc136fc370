/*
 * Adds the two buttons that open the catalog dialog and keeps them in step with the page.
 * startCatalogButtons refreshes once and then after each page change that concerns the directory
 * or the dialog. Every refresh adds what is missing and works out the buttons' state anew from
 * catalogContext and catalogs.isBusy.
 */
import { $ } from '../../core/dom';
import { followPage } from '../../ui/page-observer';
import { canOpenCatalogs, catalogContext, catalogs } from './run';

/** The two ways into the dialog: above the list of suppliers, and in the form of one of them. */

type Open = (target?: 'edited') => void;

function button(id: string, text: string, open: () => void): HTMLButtonElement {
  const added = document.createElement('button');
  Object.assign(added, { id, type: 'button', className: 'key', textContent: text });
  added.addEventListener('click', open);
  return added;
}

/** Written only when it changes: the page's observer tells of it. */
function set<Name extends 'hidden' | 'disabled' | 'title'>(
  element: HTMLButtonElement | null,
  name: Name,
  value: HTMLButtonElement[Name],
): void {
  if (element && element[name] !== value) element[name] = value;
}

function refreshButtons(open: Open): void {
  const tools = $('.supplier-tools');
  // Asked on every refresh, so a bar that was drawn anew gets its button back and one that still
  // has it gets no second.
  if (tools && !$('#supplierCatalogDownload')) {
    tools.classList.add('supplier-catalog-tools');
    // Before the main key, which keeps its place.
    tools.insertBefore(
      button('supplierCatalogDownload', '下载内部码', () => open()),
      tools.querySelector('.main'),
    );
  }
  const form = $('#supplierEditForm');
  if (form && !$('#supplierCatalogBind'))
    (form.querySelector('.supplier-form-keys') ?? form).append(
      button('supplierCatalogBind', '选择供方码表', () => open('edited')),
    );
  const context = catalogContext();
  const isClosed = !context || !canOpenCatalogs(context) || catalogs.isBusy;
  const download = $<HTMLButtonElement>('#supplierCatalogDownload');
  set(download, 'disabled', isClosed);
  // Without a context both sides are undefined: the first test passes but undefined === 0 fails,
  // so the hint about the database appears only for a real version 0.
  const isMissing = context?.resource !== '' && context?.catalogVersion === 0;
  set(download, 'title', isMissing ? '请先更新数据库主机，才能下载供应商的内部码' : '');
  const bind = $<HTMLButtonElement>('#supplierCatalogBind');
  set(bind, 'disabled', isClosed);
  // Binding needs a supplier, so the button shows only while the context has a target.
  set(bind, 'hidden', !context?.target);
}

const place = '.supplier-directory';

export function startCatalogButtons(open: Open): void {
  const refresh = (): void => refreshButtons(open);
  refresh();
  followPage(
    (changes) => {
      // The dialog is tested by its id because it hangs from the body, outside the directory,
      // where closest finds nothing.
      const marked = [...changes.withAttribute(['hidden', 'disabled', 'open'])];
      const isNear = marked.some((element) => element.closest(place) || element.id === 'supplierCatalogDialog');
      if (isNear || changes.around(place).size > 0 || changes.added(place).size > 0) refresh();
    },
    ['hidden', 'disabled', 'open'],
  );
}
