/*
 * Puts the functions for the edited product into the directory object itself, so whoever holds it
 * reaches them without a new reference. Loading clears the last product before it fills the shared
 * state; saving and drafts first ask whether suppliers are being picked offline. The drawing
 * function is set on shown, and listeners are added only if the page has an editor form.
 */
import { editorForm } from '../../core/navigation/product-editor';
import { closeCandidates } from '../code-fill/candidates';
import type { SupplierDirectory } from '../services';
import { captureGroups } from '../supplier-groups/draft';
import { dropGroups, loadGroups } from '../supplier-groups/loading';
import { resumeChanges } from '../supplier-groups/resume';
import { addSupplierChanges, hasSupplierEdits } from '../supplier-groups/save';
import { shown } from '../supplier-groups/shown';
import { keepSupplierCopy } from '../supplier-picker/list-copy';
import {
  captureLocalCreate,
  captureOfflinePicker,
  isPickingOffline,
  loadLocalCreate,
  stopPickingOffline,
} from '../supplier-picker/picker';
import { hideTypedSupplier, removeContainer } from './container';
import { closePicker } from './phone-menu';
import { startPhonePicker } from './phone-picker';
import { drawSection, startSection } from './section';

/**
 * Leaves shown.resumed alone. A load calls only this, so changes to be resumed outlive the new
 * read, while a reset drops them as well.
 */
function clear(): void {
  closePicker();
  closeCandidates();
  dropGroups();
  stopPickingOffline();
  removeContainer();
  hideTypedSupplier(false);
}

/** Nothing stays of the last product. */
function reset(): void {
  clear();
  shown.resumed = null;
}

/** The suppliers of the product in the editor take their places in the directory of the shop's suppliers. */
export function startProductSuppliers(directory: SupplierDirectory): void {
  // Taken out before the members are replaced; read later, it would be the new function, which
  // would then call itself for ever.
  const { configure } = directory;
  const members: Partial<SupplierDirectory> = {
    configure: (options) => {
      shown.contextKey = options.contextKey;
      configure(options);
    },
    reset,
    load: ({ isActive }) => {
      clear();
      return loadGroups(isActive);
    },
    loadLocalCreate: (options) => {
      reset();
      return loadLocalCreate(options);
    },
    captureLocalCreate,
    applyTo: (body) => {
      // While suppliers are picked offline, the body is left as it is.
      if (!isPickingOffline()) addSupplierChanges(body);
    },
    handlesEditor: () => isPickingOffline() || shown.state !== null,
    hasEdits: hasSupplierEdits,
    resumeChanges,
    captureDraft: () => {
      // The kind of draft is settled when it is captured, not when it is restored. Restoring
      // clears first, so nothing of the product shown in between is mixed in.
      const restore = isPickingOffline() ? captureOfflinePicker() : captureGroups();
      return (isActive) => {
        reset();
        restore(isActive);
      };
    },
  };
  Object.assign(directory, members);
  shown.draw = drawSection;
  keepSupplierCopy();
  const form = editorForm();
  if (!form) return;
  startSection(form);
  startPhonePicker(form);
}
