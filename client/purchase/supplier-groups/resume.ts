import type { SupplierChanges, SupplierListReply, SupplierRemoval, SupplierUpsert } from '../../../contract/suppliers';
import { knownSuppliers, type LinkGroup, linkGroupOf, placeLink, removeGroup, supplierKey } from './groups';
import { isReady, type SupplierGroupState, shown } from './shown';

/** What an earlier save said of the suppliers, for a user who goes on from there. */

const changedElsewhere = '供应商在别处也改过。这里是您填的，请核对后再保存。';

/** Until the suppliers have been read, and where they can't be, the changes wait as they were. */
export function resumeChanges(changes: SupplierChanges | undefined): void {
  shown.resumed = changes ?? null;
  if (!isReady(shown.state)) return;
  takeResumed(shown.state);
  shown.draw();
}

export function takeResumed(state: SupplierGroupState): void {
  const { resumed } = shown;
  shown.resumed = null;
  if (!resumed) return;
  const isAsSeen = [...resumed.remove, ...resumed.upsert].every((change) => isSame(state, change));
  for (const removal of resumed.remove) {
    const group = linkGroupOf(state, supplierKey(removal));
    if (group) removeGroup(state, group);
  }
  for (const change of resumed.upsert) write(state, change);
  if (!isAsSeen) state.catalogMessage = changedElsewhere;
}

function isSame({ assigned }: SupplierGroupState, change: SupplierUpsert | SupplierRemoval): boolean {
  const link = assigned.find((each) => supplierKey(each) === supplierKey(change));
  const wasLinked = 'linked_expected' in change ? change.linked_expected : true;
  return (
    wasLinked === (link !== undefined) &&
    (link?.item_code ?? '') === change.item_code_expected &&
    (link?.item_name ?? '') === change.item_name_expected
  );
}

function write(
  state: SupplierGroupState,
  { item_code, item_name, catalog_choice_expected, ...identity }: SupplierUpsert,
) {
  const key = supplierKey(identity);
  const texts = { item_code, item_name, ...(catalog_choice_expected ? { catalog_choice_expected } : {}) };
  const group = linkGroupOf(state, key);
  if (group) Object.assign(group, texts);
  else placeLink(state, { ...supplierOf(state, identity), ...texts });
}

/** The phone finds suppliers one by one, but may have a copy of the list; else the code has to tell who it is. */
function supplierOf(
  state: SupplierGroupState,
  { resource, source, id, code }: Omit<SupplierUpsert, 'item_code' | 'item_name'>,
): LinkGroup {
  const copied = window.VarnoCatalogReference?.cached('suppliers') as Partial<SupplierListReply> | null | undefined;
  const key = supplierKey({ source, id, code });
  const known = [...knownSuppliers(state), ...(copied?.items ?? [])].find((each) => supplierKey(each) === key);
  const nobody = {
    revision: '',
    name: '',
    address: '',
    contact: '',
    phone: '',
    mobile: '',
    email: '',
    website: '',
    note: '',
  };
  return { stopped: false, ...nobody, ...known, resource, source, id, code, item_code: '', item_name: '' };
}
