/*
 * Decides whether a supplier's code and name may go into a product's groups, and writes them
 * there. fillMatches does so for many matches and only counts, while takeCandidate handles one
 * picked package and answers with a reason when it refuses. Both find the group by supplierKey,
 * leave removed suppliers out and share addLink for a supplier without a group.
 */
import type { CandidateGroup, CatalogCandidate, SupplierLink, SupplierRecord } from '../../../contract/suppliers';
import {
  isLinkGroup,
  isUnavailable,
  type LinkGroup,
  linkGroupOf,
  mostGroups,
  type ProductSuppliers,
  placeLink,
  supplierKey,
} from '../supplier-groups/groups';

/** What a supplier's own table knows goes only where the user has written nothing else. */

type Texts = Pick<LinkGroup, 'item_code' | 'item_name'>;

/**
 * The order of the arguments matters: an empty first text never differs, but differ('A1', '') is
 * true.
 */
const differ = (one: string, other: string): boolean => one !== '' && one !== other;
/**
 * Blank groups without a supplier don't count towards the limit.
 */
const hasRoom = ({ groups }: ProductSuppliers): boolean => groups.filter(isLinkGroup).length < mostGroups;

/** The list of suppliers knows it under another code, or doesn't offer it any more. */
function isRefused({ choices }: ProductSuppliers, supplier: SupplierRecord): boolean {
  // A supplier missing from the choices is not refused; addLink puts it there.
  const known = choices.find((choice) => supplierKey(choice) === supplierKey(supplier));
  return known !== undefined && (known.code !== supplier.code || isUnavailable(known));
}

function addLink(suppliers: ProductSuppliers, link: LinkGroup): void {
  const isKnown = suppliers.choices.some((choice) => supplierKey(choice) === supplierKey(link));
  if (!isKnown) suppliers.choices.push(link);
  // The group gets its own copy, so typing into it doesn't alter the entry among the choices.
  placeLink(suppliers, { ...link });
}

/** False when the groups stay as they are. */
function fillFrom(suppliers: ProductSuppliers, match: SupplierLink): boolean {
  const key = supplierKey(match);
  if (suppliers.removed.has(key)) return false;
  const group = linkGroupOf(suppliers, key);
  if (group) {
    // A match without a name contradicts nothing, so code A1 with no name still agrees with a
    // group that holds A1 and Mate.
    const isOther =
      differ(group.item_code, match.item_code) || (match.item_name !== '' && differ(group.item_name, match.item_name));
    if (isOther || isUnavailable(group)) return false;
    group.item_code ||= match.item_code;
    group.item_name ||= match.item_name;
    // Also true when both texts were there already. Matches are taken in order, so each one meets
    // the groups and the room that the earlier ones left.
    return true;
  }
  if (!hasRoom(suppliers) || isRefused(suppliers, match)) return false;
  addLink(suppliers, match);
  return true;
}

/** Answers how many were filled in. */
export const fillMatches = (suppliers: ProductSuppliers, matches: readonly SupplierLink[]): number =>
  matches.filter((match) => fillFrom(suppliers, match)).length;

const messages = {
  removed: '这家供应商刚被移除，没有填入。',
  unavailable: '这家供应商已停用或资料已变化，没有填入。',
  other: '这家供应商已有不同的货号或品名，已保留原输入。',
  full: `每件商品最多设置${mostGroups}家供应商。`,
};

/** Takes the package that the user picked; answers why not, or nothing. */
export function takeCandidate(
  suppliers: ProductSuppliers,
  { supplier, provider_id, catalog_sha256 }: CandidateGroup,
  { id: candidate_id, item_code, item_name }: CatalogCandidate,
  ean: string,
): string {
  const key = supplierKey(supplier);
  const group = linkGroupOf(suppliers, key);
  const isOther = (texts: Texts): boolean => differ(texts.item_code, item_code) || differ(texts.item_name, item_name);
  // All refusals come before the first write, so a refused package leaves the groups untouched.
  if (suppliers.removed.has(key)) return messages.removed;
  if (isRefused(suppliers, supplier) || (group && isUnavailable(group))) return messages.unavailable;
  if (group && isOther(group)) return messages.other;
  if (!group && !hasRoom(suppliers)) return messages.full;
  const catalog_choice_expected = { provider_id, catalog_sha256, ean, candidate_id };
  const chosen: LinkGroup = { ...supplier, item_code, item_name, catalog_choice_expected };
  // Assigning into the existing group keeps its place in the list while it takes the supplier's
  // fields from the offer.
  if (group) Object.assign(group, chosen);
  else addLink(suppliers, chosen);
  return '';
}
