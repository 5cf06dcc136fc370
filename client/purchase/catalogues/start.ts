/*
 * Connects the price-list controls with their handlers and offers the two loaders to the rest of
 * the program through the services. Uploading and saving the pricing show their own failures; the
 * other asynchronous handlers pass theirs to showFailure. An element that is missing at the start
 * gets no listener.
 */
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { bindArticle } from '../bindings/picker';
import { loadPdfCatalogs } from './lists';
import { savePricing } from './pricing';
import { loadSelectedPdf, selectPdf, showTaxRate, turnItems } from './selected';
import { showFileName, uploadPdf } from './upload';

const bindButtons = (): HTMLButtonElement[] => [
  ...document.querySelectorAll<HTMLButtonElement>('#pdfItemsBody [data-bind-item]'),
];

async function bindItem(button: HTMLButtonElement): Promise<void> {
  const { bindItem: code = '', bindQuery = '' } = button.dataset;
  // Taken before the binding, while this button is still in the table. If the last of three was
  // bound, place 2 is empty afterwards and the focus goes to the button that is now last.
  const place = bindButtons().indexOf(button);
  // The article that was bound has left the table: the next one stands in its place.
  const goOn = (): void => (bindButtons()[place] ?? bindButtons().at(-1))?.focus();
  button.disabled = true;
  button.textContent = '搜索中…';
  try {
    await bindArticle(code, bindQuery, goOn);
  } finally {
    // Runs after a failure too, so that the article can be tried again.
    button.disabled = false;
    button.textContent = '绑定';
  }
}

function onTurn(id: string, step: number): void {
  const turn = () => turnItems(step);
  $(id)?.addEventListener('click', () => {
    (window.VarnoPageFeedback?.run($('#pdfItemsPage'), turn) ?? turn()).catch(showFailure);
  });
}

/** Wholesalers' price lists that come as a PDF. */
export function startCatalogues(): void {
  // Provided before any handler can run: loading the lists calls loadSelectedPdf through the
  // services as well.
  provide({ loadPdfCatalogs, loadSelectedPdf });
  $<HTMLFormElement>('#pdfUploadForm')?.addEventListener('submit', (event) => {
    event.preventDefault();
    if (event.currentTarget instanceof HTMLFormElement) void uploadPdf(event.currentTarget);
  });
  $('#pdfFile')?.addEventListener('change', showFileName);
  const select = $<HTMLSelectElement>('#pdfCatalogSelect');
  select?.addEventListener('change', () => {
    // The option that stands for no list has an empty value, which becomes null.
    selectPdf(select.value || null);
    services.loadSelectedPdf().catch(showFailure);
  });
  $('#pdfTaxMode')?.addEventListener('change', showTaxRate);
  $('#pdfSavePricing')?.addEventListener('click', () => void savePricing());
  onTurn('#pdfItemsPrev', -1);
  onTurn('#pdfItemsNext', 1);
  // One listener on the body also serves the rows that later draws put there.
  $('#pdfItemsBody')?.addEventListener('click', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLButtonElement>('[data-bind-item]') : null;
    if (button) bindItem(button).catch(showFailure);
  });
}
