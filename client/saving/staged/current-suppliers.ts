/*
 * Refuses a staged supplier edit unless each link it touches is still as the edit expects.
 * checkSupplierChanges validates the shape and number of the changes before it reads anything,
 * then fetches the current links once and compares every change with that one reply. The first
 * mismatch throws a refusal, and returning normally means that all changes passed.
 */
import { purchasePaths } from '../../../contract/purchase';
import type {
  SupplierChanges,
  SupplierLink,
  SupplierListReply,
  SupplierRemoval,
  SupplierUpsert,
} from '../../../contract/suppliers';
import type { ReadForPreparation } from '../queue/services';
import { refusal } from './refusal';

/** The suppliers of a product are changed one by one: each must still be as the user saw it. */

const mostChanges = 100;
const incomplete = '供应商修改不完整，请打开商品重新选择供应商';

function itemsOf(changes: SupplierChanges): { upsert: SupplierUpsert[]; remove: SupplierRemoval[] } {
  const { upsert, remove } = changes;
  if (!Array.isArray(upsert) || !Array.isArray(remove)) throw refusal(incomplete);
  // Upserts and removals count together: 60 and 40 pass, 60 and 41 are refused.
  if (upsert.length + remove.length > mostChanges) throw refusal(`一次最多修改 ${mostChanges} 个供应商，请分几次保存`);
  return { upsert, remove };
}

async function readLinks(barcode: string, read: ReadForPreparation): Promise<SupplierListReply> {
  const query = new URLSearchParams({ barcode, limit: '1', offset: '0' });
  const reply = await read<SupplierListReply>(`${purchasePaths.suppliers}?${query}`);
  // An unexpected version or a missing list is refused here, before linkOf searches assigned.
  const isKnown =
    reply.supplier_changes_version === 1 && reply.supplier_item_names_version === 1 && Array.isArray(reply.assigned);
  if (!isKnown) throw refusal('现在连接的电脑不能核对供应商，请先更新门店电脑上的软件');
  return reply;
}

function checkLink(
  link: SupplierLink | undefined,
  change: Pick<SupplierUpsert, 'item_code_expected' | 'item_name_expected'>,
  wasLinked: boolean,
): void {
  // This works both ways: a link that vanished is refused, and so is one that appeared where none
  // was expected.
  if (wasLinked !== (link !== undefined)) throw refusal('这件商品的供应商已经变了，请重新选择');
  // A missing link counts as empty texts, so a change that adds a supplier must expect '' for
  // both.
  const isSame =
    (link?.item_code ?? '') === change.item_code_expected && (link?.item_name ?? '') === change.item_name_expected;
  if (!isSame) throw refusal('供应商那边的货号或品名已经变了，请重新填写');
}

export async function checkSupplierChanges(
  barcode: string,
  changes: SupplierChanges | undefined,
  read: ReadForPreparation,
): Promise<void> {
  if (!changes) return;
  const { upsert, remove } = itemsOf(changes);
  const { resource, assigned } = await readLinks(barcode, read);
  const linkOf = (change: SupplierUpsert | SupplierRemoval): SupplierLink | undefined => {
    // The search below compares source, id and code but not the resource, so a foreign one has to
    // be stopped first.
    if (change.resource !== resource) throw refusal('这些供应商属于另一个商品数据库，请重新选择供应商');
    const { source, id, code } = change;
    return assigned.find((link) => link.source === source && link.id === id && link.code === code);
  };
  for (const change of upsert) checkLink(linkOf(change), change, change.linked_expected);
  for (const change of remove) checkLink(linkOf(change), change, true);
}
