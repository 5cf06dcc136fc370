/*
 * Publishes the funding helpers on `window` for every kind of page, then takes one of two ways:
 * keys with dialogs on the phone, selects with fitted letters elsewhere. On the phone
 * `phoneChoices` holds what is chosen; dialogs and foreign changes of the selects both end there,
 * and keys and queries are made from it.
 */
import { failedPaymentStatuses } from '../../../contract/payment-notices';
import { $ } from '../../core/dom';
import { fundingCode, fundingLooks, fundingOf, fundingPicture } from '../console-state/funding';
import { isPhone } from '../console-state/place';
import type { MPFundingSource } from '../published';
import { isOwnChange, startChoiceDialogs } from './choice-dialog';
import { isListedFilter, type PhoneFilterName, phoneChoices, phoneFilterNames, phoneFilters } from './chosen';
import { startFittedLabels } from './fitted-labels';
import { refreshFilterKeys } from './keys';
import { offeredChoices } from './offered';
import { publishPhoneFilters } from './phone-queries';

function addKeys(row: HTMLElement): void {
  // Runs before the keys are appended, so they don't get this class themselves. The class set on
  // the row next makes fitFilterLabels() return at once.
  for (const part of row.children) part.classList.add('mp-filters-native');
  row.classList.add('mp-channel-funding-ready');
  for (const name of phoneFilterNames) {
    const key = document.createElement('button');
    key.type = 'button';
    key.id = phoneFilters[name].key;
    key.className = `box ${isListedFilter(name) ? 'mp-filters-multi-button' : 'mp-method-multi-button'}`;
    key.ariaHasPopup = 'dialog';
    key.setAttribute('aria-controls', isListedFilter(name) ? 'mpFiltersMultiDialog' : 'mpMethodMultiDialog');
    row.append(key);
  }
}

function codesIn(name: PhoneFilterName, value: string): readonly string[] {
  if (name === 'funding') {
    const codes = value.split(',');
    // Goes through the offered sources instead of the value, so the result has their order, holds
    // no code twice and drops unknown ones: "bank_account,other" gives just `bank_account` if
    // `other` isn't offered.
    return offeredChoices(name).flatMap(({ code }) => (codes.includes(code) ? code : []));
  }
  // One option of the select stands for all failed statuses; the phone's own list leaves it out,
  // so it is spelled out here.
  if (name === 'status' && value === 'failures') return failedPaymentStatuses;
  return value ? [value] : [];
}

/** Somebody else has chosen in a select. The channels have none of their own. */
function adoptChange({ target }: Event): void {
  if (isOwnChange() || !(target instanceof HTMLSelectElement)) return;
  const name = phoneFilterNames.find((each) => each !== 'channel' && phoneFilters[each].select === target.id);
  if (!name) return;
  // Replaces the whole list for this filter rather than adding to it; an empty value clears it.
  phoneChoices[name] = codesIn(name, target.value);
  refreshFilterKeys();
}

/** Ways to narrow the payments: on the phone several of a kind, elsewhere selects whose words fit. */
export function startPaymentFilters(): void {
  window.VarnoMPFundingSource = Object.freeze({
    code: fundingCode,
    label: (row) => fundingOf(row).label,
    icon: (code) => fundingPicture(code).text,
    labels: Object.freeze(Object.fromEntries(Object.entries(fundingLooks).map(([code, { label }]) => [code, label]))),
  } satisfies MPFundingSource);
  const row = $('.mp-report-selects');
  if (!row) return;
  if (isPhone()) startPhoneFilters(row);
  else startFittedLabels(row);
}

function startPhoneFilters(row: HTMLElement): void {
  // The keys have to be in the page before refreshFilterKeys(), which silently passes over a
  // filter whose key it can't find.
  addKeys(row);
  startChoiceDialogs();
  publishPhoneFilters();
  refreshFilterKeys();
  // Before the console asks for the list with the new value.
  $('#mpFilters')?.addEventListener('change', adoptChange, true);
}
