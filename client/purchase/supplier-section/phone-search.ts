/*
 * Reads the suppliers that can be chosen on the phone into the state of the edited product, one
 * page at a time. A search first waits for a pause if the user is typing, then empties the old
 * result and asks for the first page; later pages go on from the cursor kept in the state. A page
 * is checked whole before it is stored, so a refused one leaves the earlier choices and cursor as
 * they were. The timer and the abort controller belong to the module: a new search or page ends
 * whatever was waiting or running.
 */
import type { SupplierChoicesReply } from '../../../contract/suppliers';
import { errorMessage } from '../../core/requests/error';
import { hasDistinctKeys } from '../supplier-groups/groups';
import { despiteNewRead, holdState, type SupplierGroupState } from '../supplier-groups/shown';

/** A phone that got the suppliers with the product looks for others page by page. */

const typingPauseMs = 250;
const incomplete = '供应商没有读完整，请重试';

let pause: ReturnType<typeof setTimeout> | undefined;
let reading: AbortController | null = null;

/**
 * The query is stored when its search begins, choiceLoaded only once a page has passed the checks,
 * so both are needed. Without a core there is nothing to ask for, and that counts as found.
 */
export const hasFoundFor = ({ core, choiceQuery, choiceLoaded }: SupplierGroupState, query: string): boolean =>
  core === null || (choiceLoaded && choiceQuery === query);

/**
 * With reading back at null, the aborted read is no longer current and leaves without touching the
 * state. That is why choiceLoading is lowered here.
 */
export function stopSearching(state: SupplierGroupState | null): void {
  clearTimeout(pause);
  reading?.abort();
  reading = null;
  if (state) state.choiceLoading = false;
}

/** Whoever still types is waited for. */
export function searchSuppliers(
  state: SupplierGroupState,
  query: string,
  whileTyping: boolean,
  show: () => void,
): void {
  stopSearching(state);
  if (hasFoundFor(state, query)) return;
  const begin = (): void => {
    Object.assign(state, {
      choiceQuery: query,
      choices: [],
      choiceLoaded: false,
      choiceCursor: '',
      choiceHasMore: false,
    });
    void readSuppliers(state, show);
  };
  if (whileTyping) pause = setTimeout(begin, typingPauseMs);
  else begin();
}

/** The first page of a search, or the next one. */
export async function readSuppliers(state: SupplierGroupState, show: () => void): Promise<void> {
  stopSearching(state);
  const own = new AbortController();
  reading = own;
  const isSame = holdState(state);
  const isCurrent = (): boolean => reading === own && isSame();
  const { core, choiceQuery: q, choiceCursor: cursor } = state;
  Object.assign(state, { choiceLoading: true, choiceError: '' });
  show();
  try {
    const options = { q, cursor, signal: own.signal };
    const ask = async () => window.VarnoProductEditorContext?.choices(core?.barcode ?? '', options);
    const reply = await despiteNewRead(ask, isCurrent);
    if (!isCurrent()) return;
    takePage(state, reply, cursor);
  } catch (error) {
    if (!isCurrent()) return;
    state.choiceError = errorMessage(error);
  }
  state.choiceLoading = false;
  show();
}

function takePage(state: SupplierGroupState, reply: SupplierChoicesReply | undefined, cursor: string): void {
  const { items, next_cursor, has_more } = reply ?? {};
  const isOwn =
    Array.isArray(items) &&
    [reply, ...items].every((part) => part?.resource === state.resource) &&
    reply?.physical_binding_generation === state.core?.physical_binding_generation;
  // An empty cursor means a first page, which replaces the list; otherwise the page is added
  // behind it. The keys are compared over the joined list, so a supplier repeated from an earlier
  // page is refused too.
  const choices = [...(cursor ? state.choices : []), ...(items ?? [])];
  // The same place again would give the same suppliers for ever.
  if (!isOwn || (has_more && (!next_cursor || next_cursor === cursor)) || !hasDistinctKeys(choices)) {
    throw new Error(incomplete);
  }
  Object.assign(state, {
    choices,
    choiceLoaded: true,
    choiceCursor: next_cursor ?? '',
    choiceHasMore: has_more === true,
  });
}
