/*
 * Builds the markup for one supplier of a product: who it is, its item code and item name there,
 * and a button to remove it. supplierCard works out from the state and the group what may be
 * edited, then lets combobox draw the supplier field on the phone and selection draw it elsewhere.
 * Nothing here listens or remembers; the ids with the card's index and the data attributes are how
 * event handlers find their way back to a group.
 */
import { html, type Markup, rawHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';
import {
  isHeldByOther,
  isLinkGroup,
  isLocked,
  isUnavailable,
  keyOfGroup,
  knownSuppliers,
  type LinkGroup,
  type SupplierGroup,
  supplierKey,
} from '../supplier-groups/groups';
import { isReady, type SupplierGroupState } from '../supplier-groups/shown';

/** A card for each supplier of the product: who it is, and what the product is called there. */

export const nameOf = ({ code, name }: Pick<LinkGroup, 'code' | 'name'>): string => `${code} ${name}`.trim();
/**
 * A group without a supplier gives an empty text, so the phone's field falls back on its
 * placeholder.
 */
export const textOfGroup = (group: SupplierGroup): string => (isLinkGroup(group) ? nameOf(group) : '');

export function supplierCard(state: SupplierGroupState, group: SupplierGroup, index: number): Markup {
  // A group without a supplier counts as open once the state is ready: only a chosen supplier can
  // be unavailable.
  const isOpen = isReady(state) && !(isLinkGroup(group) && isUnavailable(group));
  // On the phone the next step leads past what can't be filled in yet.
  const mayType = isOpen && (isLinkGroup(group) || !isAndroidApp());
  // Removing has its own test: it asks for the lock where typing asks for availability, so the two
  // can differ on one card.
  const mayRemove = isReady(state) && !(isLinkGroup(group) && isLocked(group));
  // The index keeps ids apart between cards: the second card's code field is
  // supplierGroupItemCode1.
  const text = (field: 'item_code' | 'item_name', id: string, longest: number): Markup => html`<input
    class="box" id="${id}${index}" data-group-text="${field}" value="${group[field]}" maxlength="${longest}"
    autocomplete="off" enterkeyhint="next"${!mayType && rawHtml(' disabled')}>`;
  return html`<section class="product-supplier-group" data-supplier-key="${keyOfGroup(group)}" aria-label="第 ${index + 1} 家供应商">
    <div class="supplier-group-top">
      <label class="field supplier-group-label"><span class="cap">供应商</span>${
        isAndroidApp() ? combobox(group, index, isOpen) : selection(state, group, index, isOpen)
      }</label>
      <label class="field"><span class="cap">供方货号</span>${text('item_code', 'supplierGroupItemCode', 128)}</label>
    </div>
    <div class="supplier-group-name-row">
      <label class="field"><span class="cap">供方品名</span>${text('item_name', 'supplierGroupItemName', 256)}</label>
      <button class="key supplier-group-remove" type="button" aria-label="移除${(isLinkGroup(group) && group.name) || '本组'}"${
        !mayRemove && rawHtml(' disabled')
      }>${rawHtml(icon('trash', 'small'))}移除</button>
    </div>
  </section>`;
}

function selection(state: SupplierGroupState, group: SupplierGroup, index: number, isOpen: boolean): Markup {
  // A refused supplier stays in the list but can't be picked.
  const option = (supplier: LinkGroup): Markup => {
    const key = supplierKey(supplier);
    const isRefused = isUnavailable(supplier) || isHeldByOther(state, group, key);
    return html`<option value="${key}"${key === keyOfGroup(group) && rawHtml(' selected')}${
      isRefused && rawHtml(' disabled')
    }>${nameOf(supplier)}${supplier.stopped && '（已停用）'}</option>`;
  };
  // When no option is marked as selected, the browser shows the first one that is enabled, here
  // the prompt with the empty value.
  return html`<select class="box supplier-group-select" id="supplierGroupSelect${index}"${!isOpen && rawHtml(' disabled')}>
    <option value="">选择供应商</option>${suppliersFor(state, group).map(option)}</select>`;
}

/** One that was picked from its own table may be missing from the list. */
function suppliersFor(state: SupplierGroupState, group: SupplierGroup): LinkGroup[] {
  const known = knownSuppliers(state);
  const isMissing = isLinkGroup(group) && !known.some((supplier) => supplierKey(supplier) === supplierKey(group));
  // Without its own supplier in the list, the select would show the prompt although one is chosen.
  // A new array is made so that the known list stays as it was.
  return isMissing ? [...known, group] : known;
}

/**
 * The input and its toggle must keep the same parent: a press on the toggle finds the input
 * through it, and the menu is placed against it. Every card names the same menu id, since one menu
 * serves them all.
 */
function combobox(group: SupplierGroup, index: number, isOpen: boolean): Markup {
  const closed = !isOpen && rawHtml(' disabled');
  return html`<span class="box supplier-group-picker supplier-picker-control"><input
      class="supplier-group-select" id="supplierGroupPicker${index}" value="${textOfGroup(group)}" placeholder="选择供应商"
      role="combobox" aria-label="选择供应商" aria-autocomplete="list" aria-haspopup="listbox" aria-expanded="false"
      aria-controls="supplierGroupPickerMenu" autocomplete="off" spellcheck="false" enterkeyhint="next"${closed}
    ><button class="supplier-group-toggle" type="button" tabindex="-1" aria-label="展开供应商列表"${closed}
    ><span class="visually-hidden">⌄</span>${rawHtml(icon('down', 'small'))}</button></span>`;
}
