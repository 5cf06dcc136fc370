/*
 * Makes the catalogue dialog reachable through a window global and the catalogue buttons, and
 * wires its controls at the first opening. Each opening begins a new run, which is shared through
 * `catalogs.run`, and loads the providers for it. Presses in the dialog are passed to the steps
 * together with the run that is current then. Closing sets the shared run to null, so an answer
 * that arrives late can be told from one that still matters.
 */
import type { SupplierRecord } from '../../../contract/suppliers';
import { errorMessage } from '../../core/requests/error';
import { startCatalogButtons } from './buttons';
import { catalogDialog, tellCatalogs } from './dialog';
import { beginRun, canOpenCatalogs, catalogContext, catalogs, isCurrentRun } from './run';
import { loadSources, pressProvider, refreshSources } from './steps';

/** Suppliers' own tables of item codes: downloaded, bound to a supplier and filled into the products. */
export function start(): void {
  window.VarnoSupplierCatalogs = { open: openCatalogs };
  startCatalogButtons((target) => {
    const edited = catalogContext()?.target;
    if (target !== 'edited') openCatalogs();
    else if (edited) openCatalogs(edited);
  });
}

let isBound = false;

function openCatalogs(target?: SupplierRecord): void {
  const context = catalogContext();
  // While work is going on, a second opening would replace the run that this work belongs to.
  if (!context || !canOpenCatalogs(context) || catalogs.isBusy) return;
  const { dialog, hint, list } = catalogDialog();
  if (!isBound) bindDialog();
  isBound = true;
  // The run gets a shallow copy, so fields that the caller later assigns on its own record don't
  // change whom the codes are for.
  const run = beginRun(context, target ? { ...target } : null);
  const lead = target ? `为供应商 ${target.code} ${target.name}。` : '选择一家供应商，下载它自己的商品货号。';
  hint.textContent = `${lead}下载后自动匹配并保存，保留商品原保存时间。`;
  list.replaceChildren();
  tellCatalogs('正在读取可下载的供应商…');
  if (!dialog.open) dialog.showModal();
  loadSources(run).then(
    () => isCurrentRun(run) && tellCatalogs(''),
    (error) => run === catalogs.run && tellCatalogs(errorMessage(error), true),
  );
}

function bindDialog(): void {
  const { dialog, close, refresh, pause, list } = catalogDialog();
  const keepOpen = (event: Event): void => {
    if (catalogs.isBusy) event.preventDefault();
  };
  dialog.addEventListener('cancel', keepOpen);
  // Asked a second time, browsers close a dialog without the event above. The cursor isn't in it: the pressed key is off.
  document.addEventListener('keydown', (event) => event.key === 'Escape' && keepOpen(event));
  dialog.addEventListener('close', () => {
    // Told a moment later: it may be open again.
    if (!dialog.open) catalogs.run = null;
  });
  close.addEventListener('click', () => dialog.close());
  refresh.addEventListener('click', () => catalogs.run && void refreshSources(catalogs.run));
  pause.addEventListener('click', () => {
    // Pausing is only a flag. The steps look at it between requests, so a batch that is already
    // sent still comes to its end.
    if (catalogs.run) catalogs.run.pauseRequested = true;
    pause.disabled = true;
    tellCatalogs('正在完成本批，随后暂停；已填写的资料和进度会保留。');
  });
  // One listener on the list serves cards that are replaced whenever the providers are loaded.
  list.addEventListener('click', ({ target }) => {
    const pressed = target instanceof Element ? target.closest<HTMLElement>('[data-catalog-act]') : null;
    const provider = pressed?.closest<HTMLElement>('.supplier-catalog-source')?.dataset.provider;
    if (catalogs.run && provider) void pressProvider(catalogs.run, provider, pressed?.dataset.catalogAct ?? '');
  });
}
