/*
 * Puts a small product editor on the page for tests and makes the replies its supplier section
 * needs. openEditor builds the dialog, provides the api and starts the real section on a directory
 * of empty methods; a test then acts through type and choose and reads the result with saved. The
 * replies agree with each other on resource 7 by default.
 */
import type { PosProductEditorContext } from '../../../contract/editor';
import type { PosProductFields } from '../../../contract/saving';
import type { SupplierLink, SupplierListReply } from '../../../contract/suppliers';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import type { SupplierDirectory } from '../services';
import { startProductSuppliers } from './start';

/**
 * What is given in `more` comes last and wins. link('1', 'A1') has the code 01, the name S1 and
 * the item code A1.
 */
export const link = (id: string, item_code = '', more: Partial<SupplierLink> = {}): SupplierLink => ({
  ...{ resource: '7', source: 'LUMATRA', id, revision: '1', code: `0${id}`, name: `S${id}`, address: '', contact: '' },
  ...{ phone: '', mobile: '', email: '', website: '', note: '', stopped: false, unresolved: false },
  ...{ item_code, item_name: '', ...more },
});

/**
 * A test that passes other items should pass a fitting total too: it stays 3 otherwise.
 */
export const listPage = (more: Partial<SupplierListReply> = {}): Partial<SupplierListReply> => ({
  ...{ protocol: 1, resource: '7', items: [link('1'), link('2'), link('3')], total: 3, assigned: [] },
  ...{ catalog_version: 2, supplier_changes_version: 1, supplier_item_names_version: 1, ...more },
});

/** What a host that gives all of a product at once says of its suppliers. */
export const coreOf = (...assigned_suppliers: SupplierLink[]): PosProductEditorContext =>
  ({
    ...{ barcode: '779', resource: '7', supplier_resource: '7', physical_binding_generation: 'b1' },
    ...{ assigned_suppliers, supplier_capabilities: { changes: 1, item_names: 1, catalogs: 2 } },
  }) as PosProductEditorContext;

/**
 * Shared by all tests of a file and read anew at each call of contextKey, so a changed key counts
 * without opening the editor again and lasts until it is set back.
 */
export const place = { key: '7|lan||ana' };

/** For tests: the editor's supplier field and nothing else, with the product 779 open; `api` answers for the shop. */
export function openEditor(api: (path: string, options?: ApiOptions) => unknown, mode = 'edit'): SupplierDirectory {
  document.querySelector('dialog[open]')?.remove();
  document.body.innerHTML = `<dialog id="posProductEditor"><form id="posProductEditForm" data-mode="${mode}" data-barcode="779">
    <input name="barcode" value="779">
    <details open><summary><span data-fold-gist="supplier"></span></summary>
      <label class="field">供应商名称<input id="posEditorSupplierSearch" value="DON JOSÉ"></label></details>
    <input name="next">
  </form></dialog>`;
  element<HTMLDialogElement>('#posProductEditor').showModal();
  // The async wrapper lets `api` return a plain value or throw: the section sees a promise either
  // way.
  provide({ api: (async (path: string, options?: ApiOptions) => api(path, options)) as never });
  // Empty by themselves. startProductSuppliers gets this very object, so it has to run before
  // reset and configure are called on it.
  const directory: SupplierDirectory = {
    catalogContext: () => ({ resource: '', catalogVersion: 0, valid: false, canManage: false, key: '', target: null }),
    refreshCatalogSuppliers: () => undefined,
    configure: () => {},
    reset: () => {},
    load: async () => {},
    applyTo: () => {},
    captureDraft: () => () => {},
    handlesEditor: () => false,
  };
  startProductSuppliers(directory);
  directory.reset();
  directory.configure({ canManage: () => true, contextKey: () => place.key });
  return directory;
}

/**
 * Setting a value from script fires no event, so one is sent by hand. The text replaces the old
 * one, and the cursor doesn't move.
 */
export function type(selector: string, text: string): void {
  const field = element<HTMLInputElement>(selector);
  field.value = text;
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }));
}

/**
 * A value that no option has leaves the select empty, and the change event is sent all the same.
 */
export function choose(selector: string, value: string): void {
  const select = element<HTMLSelectElement>(selector);
  select.value = value;
  select.dispatchEvent(new Event('change', { bubbles: true }));
}

/** Each change that the next save would take along; the reason when there would be no save. */
export function saved(directory: SupplierDirectory): string[] | string {
  const body: Partial<PosProductFields> = {};
  try {
    directory.applyTo(body);
  } catch (error) {
    // The reason comes back as text, so a comparison with a list fails and shows it.
    return String(error);
  }
  const { upsert = [], remove = [] } = body.supplier_changes ?? {};
  // Removals come first: supplier 1 replaced by 3 without a code gives ['-1', '3: '], and no
  // change gives an empty list.
  return [...remove.map(({ id }) => `-${id}`), ...upsert.map(({ id, item_code }) => `${id}: ${item_code}`)];
}
