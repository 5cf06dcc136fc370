/*
 * Offers the console two objects on `window`, one for channels and funding sources, one for the
 * listed filters. Their `apply` writes the phone's choices into a query and remembers them; their
 * `accepted` holds the reply against what was remembered and throws when it doesn't match. So
 * `apply` has to come before the `accepted` of the same question. A change of shop or merchant
 * clears choices and memory first.
 */
import { type MultiSelectFilter, multiSelectFilters } from '../../../contract/payment-notices';
import type { MPChosenFilters } from '../published';
import { closeChoiceDialog } from './choice-dialog';
import { type PhoneFilterName, phoneChoices } from './chosen';
import {
  type AskedFilters,
  type AskedMethods,
  allowsLists,
  filtersRefusal,
  methodsRefusal,
  setCodes,
  singleCodes,
  tellsSources,
  writeMethods,
} from './echoes';
import { allowLists, refreshFilterKeys } from './keys';

/** What is chosen on the phone goes into the console's questions, and each answer is held against it. */

function forget(names: readonly PhoneFilterName[]): void {
  for (const name of names) {
    closeChoiceDialog(name);
    phoneChoices[name] = [];
  }
  refreshFilterKeys();
}

const none = { channels: [], sources: [] };

function methodFilters(): MPChosenFilters {
  let owner = '';
  let asked: AskedMethods = none;
  let areSourcesTold = false;

  function reset(): void {
    owner = '';
    asked = none;
    areSourcesTold = false;
    forget(['channel', 'funding']);
  }
  return {
    apply(query, scope) {
      if (isOthers(owner, query, scope)) reset();
      owner = ownerOf(query, scope);
      asked = { channels: phoneChoices.channel, sources: phoneChoices.funding };
      writeMethods(query, asked, areSourcesTold);
    },
    accepted(reply) {
      // Noted before the check that may throw, so even a refused reply settles how the next
      // question is asked. Until then `funding_source` goes out only when a bank account is among
      // the sources.
      areSourcesTold = tellsSources(reply);
      refuse(methodsRefusal(reply, asked));
    },
    reset,
  };
}

function askedFilters(): AskedFilters {
  // One status row may stand for several codes: "rejected,cancelled" becomes two here, and
  // filtersRefusal() then demands an echo although a single row was chosen.
  const entries = multiSelectFilters.map((name) => [name, singleCodes(phoneChoices[name])]);
  return Object.fromEntries(entries) as Record<MultiSelectFilter, readonly string[]>;
}

function listedFilters(): MPChosenFilters {
  let owner = '';
  let stores = '';
  let asked: AskedFilters | null = null;

  function reset(): void {
    owner = '';
    stores = '';
    asked = null;
    allowLists(false);
    forget(multiSelectFilters);
  }
  return {
    apply(query, scope) {
      if (isOthers(owner, query, scope)) reset();
      owner = ownerOf(query, scope);
      // The terminals that were chosen stand in other stores.
      if (asked && stores !== phoneChoices.store.join(',')) forget(['pos']);
      // Remembered after the comparison above. On the first question `asked` is null, so terminals
      // chosen before it are kept.
      stores = phoneChoices.store.join(',');
      asked = askedFilters();
      for (const name of multiSelectFilters) setCodes(query, name, asked[name]);
    },
    accepted(reply) {
      if (asked) refuse(filtersRefusal(reply, asked));
      // A refused reply never gets here, so the keys' permission stays as the last accepted reply
      // or a reset left it.
      allowLists(allowsLists(reply));
    },
    reset,
  };
}

/** Stores, terminals and what was chosen of them belong to one shop and its account. */
const ownerOf = (query: URLSearchParams, scope: string): string => JSON.stringify([scope, query.get('merchant') ?? '']);
/**
 * An empty owner means that nothing was asked yet; choices made before then are kept for the first
 * shop that comes.
 */
const isOthers = (owner: string, query: URLSearchParams, scope: string): boolean =>
  owner !== '' && owner !== ownerOf(query, scope);

function refuse(reason: string): void {
  if (reason) throw new Error(reason);
}

export function publishPhoneFilters(): void {
  window.VarnoMPMethodMulti = Object.freeze(methodFilters());
  window.VarnoMPFiltersMulti = Object.freeze(listedFilters());
}
