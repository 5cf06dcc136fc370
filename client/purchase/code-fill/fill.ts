/*
 * Looks up the suppliers' codes for the barcode of the product on screen and puts them into its
 * supplier groups. fillSupplierCodes holds on to the state it began with, checks the reply as a
 * whole and only then lets fillMatches write. Success and failure both end as catalogMessage on
 * that state, shown by the next draw. From catalogVersion 2 the reply also carries packages to
 * choose from, which stay on the state for openCandidates.
 */
import { purchasePaths } from '../../../contract/purchase';
import type { CandidateGroup, CatalogMatches, SupplierRecord } from '../../../contract/suppliers';
import { isRecord } from '../../core/json-record';
import { errorMessage } from '../../core/requests/error';
import { editsOf } from '../supplier-groups/groups';
import {
  holdState,
  isReady,
  productBarcode,
  readForEditor,
  type SupplierGroupState,
  shown,
} from '../supplier-groups/shown';
import { openCandidates } from './candidates';
import { fillMatches } from './rules';

/** Looks the product up in the tables of its suppliers' own codes. */

const messages = {
  noBarcode: '请先填写商品条码，再获取供方码。',
  reading: '正在查找供方码…',
  changed: '查找期间条码或供应商有改动，没有填入，请再点一次。',
  incomplete: '供方码没有读完整，请再试一次。',
  none: '没有可自动填入的供方码。',
};
/**
 * Typed as unknown so that includes can be asked about whatever source a reply holds.
 */
const sources: readonly unknown[] = ['LUMATRA', 'MS_GYSLIST', 'ES_GYSLIST'];

/**
 * The loading flag keeps a second press from starting another lookup beside the first.
 */
export const canFillCodes = (state: SupplierGroupState): boolean =>
  isReady(state) && state.catalogVersion >= 1 && !state.catalogLoading;

export async function fillSupplierCodes(): Promise<void> {
  const { state } = shown;
  if (!state || !canFillCodes(state)) return;
  // Taken before the first await, because the editor may show something else by the time the reply
  // comes.
  const isCurrent = holdState(state);
  const [barcode, edits] = [productBarcode(), editsOf(state)];
  Object.assign(state, { catalogLoading: true, catalogMessage: messages.reading });
  shown.draw();
  let hasChoices = false;
  try {
    // Thrown inside the try, so a missing barcode leaves by the same way as a failed request:
    // message set, flag cleared, form drawn.
    if (!barcode) throw new Error(messages.noBarcode);
    const reply = await readMatches(state, barcode);
    if (isCurrent()) {
      // Codes found for the old barcode must not land beside a new one, and text typed during the
      // wait must not be mixed with them.
      if (barcode !== productBarcode() || edits !== editsOf(state)) throw new Error(messages.changed);
      checkReply(reply, state);
      hasChoices = takeReply(state, reply, barcode);
    }
  } catch (error) {
    if (isCurrent()) state.catalogMessage = errorMessage(error);
  }
  // Cleared even when the state is no longer current; otherwise canFillCodes would go on refusing
  // it.
  state.catalogLoading = false;
  if (!isCurrent()) return;
  shown.draw();
  if (hasChoices) openCandidates();
}

const tellsPackages = ({ catalogVersion }: SupplierGroupState): boolean => catalogVersion >= 2;

function readMatches(state: SupplierGroupState, barcode: string): Promise<CatalogMatches> {
  const query = new URLSearchParams({ catalog_action: 'match', resource: state.resource, barcode });
  if (tellsPackages(state)) query.set('catalog_schema_version', '2');
  return readForEditor<CatalogMatches>(`${purchasePaths.supplierCatalogs}?${query}`);
}

function checkReply(reply: CatalogMatches, state: SupplierGroupState): void {
  const isOfStore = ({ resource, source, id, code }: SupplierRecord): boolean =>
    resource === state.resource && sources.includes(source) && Boolean(id) && Boolean(code);
  const isWhole = ({ supplier, candidates, default_candidate_id, catalog_sha256 }: CandidateGroup): boolean =>
    isRecord(supplier) &&
    isOfStore(supplier) &&
    Array.isArray(candidates) &&
    default_candidate_id === null &&
    /^[\da-f]{64}$/.test(catalog_sha256);
  const { candidate_groups: candidates, review_required_groups: review } = reply;
  const areMatchesWhole =
    reply.resource === state.resource &&
    Array.isArray(reply.matches) &&
    reply.matches.every(
      (match) => isOfStore(match) && typeof match.item_code === 'string' && typeof match.item_name === 'string',
    );
  // A missing list makes the optional call undefined, which fails the comparison with true; an
  // empty list passes.
  const areGroupsWhole =
    !tellsPackages(state) ||
    (reply.protocol === 2 && [candidates, review].every((groups) => groups?.every(isWhole) === true));
  if (!areMatchesWhole || !areGroupsWhole) throw new Error(messages.incomplete);
}

/** Answers whether something is left for the user to choose. */
function takeReply(state: SupplierGroupState, reply: CatalogMatches, barcode: string): boolean {
  const { matches, ambiguous = [], unavailable = [], candidate_groups = [], review_required_groups = [] } = reply;
  if (tellsPackages(state)) {
    state.catalogCandidates = candidate_groups;
    state.catalogReview = review_required_groups;
    state.catalogBarcode = barcode;
  }
  const filled = fillMatches(state, matches);
  // With 5 matches, 3 of them filled, 1 ambiguous and 1 unavailable, kept is 5 - 3 + 1 + 1 = 4.
  const kept = matches.length - filled + ambiguous.length + unavailable.length;
  const told = filled > 0 ? `已填入 ${filled} 家的供方码，保存商品后生效。` : messages.none;
  state.catalogMessage = kept > 0 ? `${told} ${kept} 项已有不同资料、绑定失效或结果不唯一，已保留原输入。` : told;
  return state.catalogCandidates.length + state.catalogReview.length > 0;
}
