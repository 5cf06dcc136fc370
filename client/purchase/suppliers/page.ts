import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { supplierKey } from '../supplier-groups/groups';
import { startArrangingSuppliers, stepSupplier } from './arranging';
import { createSupplier } from './creating';
import { deleteSupplier } from './deleting';
import { directory, isDirectoryValid, presentDirectoryPlace } from './directory';
import { checkSupplierForm, closeSupplierForm, isFormTyped, openSupplierForm, supplierForm } from './edit-form';
import { dropDeniedSuppliers, loadSuppliers } from './loading';
import { saveSupplier } from './saving';
import { drawWaiting, refreshControls, rowsOnPage, shownSuppliers, supplierList } from './view';

/** The page of suppliers in the shop's settings: what its controls do. */

const typingPauseMs = 250;
let typing: ReturnType<typeof setTimeout> | undefined;

const searchBox = (): HTMLInputElement | null => $<HTMLInputElement>('#supplierQuery');
const isShown = (): boolean => $('#supplierManagementPanel')?.closest<HTMLElement>('.catalog-panel')?.hidden === false;

/** Whoever comes back finds his search and his open form, and what has changed since. */
export async function openSuppliers(): Promise<void> {
  if (!isDirectoryValid()) beginAnew();
  await loadSuppliers();
  // The page may have learnt its shop while it read, or turned to another one.
  if (!isDirectoryValid() && isShown()) await openSuppliers();
}

function beginAnew(): void {
  const before = directory.place;
  clearTimeout(typing);
  Object.assign(directory, { place: presentDirectoryPlace(), offset: 0, isWriting: false, isOutcomeUnknown: false });
  directory.reading += 1;
  closeSupplierForm();
  const box = searchBox();
  // What was typed before the page knew its shop is meant for this one.
  const isOtherPlace = before?.split('|').every(Boolean) ?? false;
  if (box && isOtherPlace) box.value = '';
}

/** What is still on its way answers an earlier question. */
function searchAfterTyping(): void {
  clearTimeout(typing);
  directory.reading += 1;
  directory.isReading = true;
  if (isAndroidFullCatalogMode()) refreshControls();
  else {
    directory.list = null;
    drawWaiting();
  }
  typing = setTimeout(loadFirstPage, typingPauseMs);
}

function loadFirstPage(): void {
  clearTimeout(typing);
  directory.offset = 0;
  void openSuppliers();
}

function turnPage(step: number): void {
  const turn = async (): Promise<void> => {
    directory.offset = Math.max(0, directory.offset + step * rowsOnPage);
    await openSuppliers();
  };
  void (window.VarnoPageFeedback?.run($('#supplierCount'), turn) ?? turn());
}

function pressRow({ target }: MouseEvent): void {
  const button = target instanceof Element ? target.closest('button') : null;
  const key = button?.closest<HTMLElement>('.supplier-table-row')?.dataset.key;
  const supplier = shownSuppliers().find((each) => supplierKey(each) === key);
  if (!button || !supplier) return;
  if (button.matches('.supplier-table-settings')) openSupplierForm(supplier);
  else if (button.dataset.supplierRank) stepSupplier(supplierKey(supplier), Number(button.dataset.supplierRank));
}

function followConnection(): void {
  if (directory.place === null || !isShown()) return;
  // Whoever has turned to another shop must not find the suppliers of the last one here.
  if (!isDirectoryValid()) void openSuppliers();
  else if (!isAndroidFullCatalogMode()) refreshControls();
  // Whoever has pressed for a new supplier gets his form; the list has just been read.
  else if (!directory.isNumbering) void loadSuppliers();
}

export function startSupplierPage(): void {
  const press = (selector: string, act: () => unknown): void =>
    $(selector)?.addEventListener('click', () => void act());
  searchBox()?.addEventListener('input', searchAfterTyping);
  press('#supplierRefresh', loadFirstPage);
  press('#supplierAdd', createSupplier);
  press('#supplierPrevious', () => turnPage(-1));
  press('#supplierNext', () => turnPage(1));
  supplierList()?.addEventListener('click', pressRow);
  startArrangingSuppliers();
  startForm(press);
  window.addEventListener('varno:catalog-connected', followConnection);
  window.addEventListener('varno:catalog-reference-denied', dropDeniedSuppliers);
  window.addEventListener('beforeunload', (event) => {
    if (directory.isWriting || isFormTyped()) event.preventDefault();
  });
}

function startForm(press: (selector: string, act: () => unknown) => void): void {
  const form = supplierForm();
  const cancel = (): void => {
    if (!directory.isWriting) closeSupplierForm();
  };
  press('#supplierEditCancel', cancel);
  press('#supplierDelete', deleteSupplier);
  form?.addEventListener('input', checkSupplierForm);
  form?.addEventListener('keydown', ({ key }) => key === 'Escape' && cancel());
  form?.addEventListener('submit', (event) => {
    event.preventDefault();
    void saveSupplier();
  });
}
