/*
 * Lets the user pick a supplier's code in a modal dialog when a barcode has several packages.
 * Opening it notes the barcode and the edits of that moment; a click finds the candidate by its
 * place in the joined groups, and the pick goes to takeCandidate only if nothing has changed
 * since. The outcome is kept as a message in the group's state and drawn from there. Groups under
 * review are shown without a button.
 */
import type { CandidateGroup, CatalogCandidate } from '../../../contract/suppliers';
import type { CurrencyTest } from '../../core/current';
import { html, type Markup, setHtml } from '../../core/dom';
import { editsOf, supplierKey } from '../supplier-groups/groups';
import { holdState, isReady, productBarcode, type SupplierGroupState, shown } from '../supplier-groups/shown';
import { takeCandidate } from './rules';

/** One barcode, several packages: the user picks the one that he buys. */

const messages = {
  otherBarcode: '条码已变化，请重新获取供方码。',
  changed: '条码或供应商已有改动，请重新获取供方码。',
  taken: '已选用供方码，保存商品后生效。',
};

const openDialog = (): HTMLDialogElement | null => document.querySelector('#supplierCatalogChoiceDialog');

export function closeCandidates(): void {
  openDialog()?.close();
}

function tell(state: SupplierGroupState, text: string): void {
  // Stored before the draw, so that the draw can show it.
  state.catalogMessage = text;
  shown.draw();
}

export function openCandidates(): void {
  const { state } = shown;
  closeCandidates();
  // Without a ready state, or with a catalogue version below 2, nothing opens and nothing is said.
  if (!isReady(state) || state.catalogVersion < 2) return;
  if (state.catalogBarcode !== productBarcode()) {
    tell(state, messages.otherBarcode);
    return;
  }
  // What held when the dialog opened, to be compared at the click. The edits are compared with
  // ===, so editsOf has to give equal values for unchanged edits.
  const [isCurrent, barcode, edits] = [holdState(state), productBarcode(), editsOf(state)];
  const isAsOpened = (): boolean =>
    isCurrent() && isReady(state) && barcode === productBarcode() && edits === editsOf(state);
  // The places on the buttons count through this joined array, so the dialog and the click handler
  // must use the same one.
  const groups = [...state.catalogCandidates, ...state.catalogReview];
  const dialog = buildDialog(groups);
  dialog.addEventListener('click', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLElement>('[data-candidate]') : null;
    // "0:1" becomes 0 and 1, the second candidate of the first group. A click elsewhere gives only
    // a 0 from the empty text; the candidate's index is then -1, which finds nothing.
    const [group, candidate] = (button?.dataset.candidate ?? '').split(':').map(Number);
    const chosenFrom = groups[group ?? -1];
    const chosen = chosenFrom?.candidates[candidate ?? -1];
    if (chosenFrom && chosen) choose(state, chosenFrom, chosen, { ean: barcode, isAsOpened });
    else if (target instanceof Element && target.closest('[data-close-candidates]')) dialog.close();
  });
  document.body.append(dialog);
  dialog.showModal();
}

function choose(
  state: SupplierGroupState,
  group: CandidateGroup,
  candidate: CatalogCandidate,
  { ean, isAsOpened }: { ean: string; isAsOpened: CurrencyTest },
): void {
  // Asked before takeCandidate receives the state, so that the pick itself can't count as a
  // change.
  const isValid = isAsOpened();
  closeCandidates();
  // An empty answer means that the code was taken; any text is the reason why not.
  const refusal = isValid ? takeCandidate(state, group, candidate, ean) : messages.changed;
  if (!refusal) {
    const key = supplierKey(group.supplier);
    // Once one package is taken, the supplier's other groups no longer wait for a choice. Those
    // under review stay.
    state.catalogCandidates = state.catalogCandidates.filter(({ supplier }) => supplierKey(supplier) !== key);
  }
  tell(state, refusal || messages.taken);
}

function buildDialog(groups: readonly CandidateGroup[]): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.id = 'supplierCatalogChoiceDialog';
  dialog.className = 'dialog-frame supplier-catalog-choice-dialog';
  dialog.setAttribute('aria-labelledby', 'supplierCatalogChoiceTitle');
  setHtml(
    dialog,
    html`<header class="dialog-head">
        <h2 id="supplierCatalogChoiceTitle">选择包装对应的供方码</h2>
        <button class="key" type="button" data-close-candidates>取消</button>
      </header>
      <p class="note catalog-choice-hint">同一个条码有几种包装。请选实际进货的那一种；保存商品后才生效。</p>
      <div class="catalog-choice-list">${groups.map(section)}</div>`,
  );
  // The editor behind it would go on to its next field.
  dialog.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.stopPropagation();
    // A focused button or summary keeps its own Enter; only one on the dialog itself is cancelled.
    if (event.target === dialog) event.preventDefault();
  });
  // The close event comes after close() has returned, when a new dialog with the same id may
  // already stand there. Each one therefore removes itself instead of being looked up.
  dialog.addEventListener('close', () => dialog.remove());
  return dialog;
}

function section({ supplier, candidates, selectable }: CandidateGroup, place: number): Markup {
  // Cards of a group that isn't selectable get an empty place and so no button, which leaves the
  // click handler nothing to pick.
  return html`<section class="${selectable ? 'catalog-choice-normal' : 'catalog-choice-review'}">
    <h3>${supplier.code} ${supplier.name}</h3>
    ${!selectable && html`<p class="note">这些包装还没有核对，只能查看，不能选用。</p>`}
    <ul>${candidates.map((candidate, index) => card(candidate, selectable ? `${place}:${index}` : ''))}</ul>
  </section>`;
}

function card({ item_name, item_code, brand, packaging, container }: CatalogCandidate, place: string): Markup {
  const returnable = container?.returnable;
  // Only a real boolean is told: false reads as "不退瓶", while a missing value adds no word.
  const isTold = typeof returnable === 'boolean';
  const facts = [brand, nameOf(packaging), nameOf(container), isTold && (returnable ? '可退瓶' : '不退瓶')];
  return html`<li class="catalog-choice-card">
    <b>${item_name}</b>
    <span>供方货号 ${item_code}</span>
    <span class="note">${facts.filter(Boolean).join(' · ')}</span>
    <details><summary>全部包装资料</summary><pre>${JSON.stringify({ packaging, container }, null, 2)}</pre></details>
    ${place && html`<button class="key" type="button" data-candidate="${place}">选用这个</button>`}
  </li>`;
}

/**
 * The label goes before the name, and an empty label falls back to it too. A missing part gives an
 * empty text, which the list of facts drops.
 */
const nameOf = (part: { name: string; label?: string } | null | undefined): string => part?.label || part?.name || '';
