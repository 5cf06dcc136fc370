/*
 * Builds the till's page for tests from its real markup and provides a signed-in cashier with an
 * open shift. openTillPage comes first, since code that binds controls needs the elements;
 * afterwards a test changes scopeNow or the checkout state.
 */
import type { CashierShift } from '../../contract/checkout';
import type { ScopedIdentity } from '../core/identity';
import { provide, type Services } from '../core/services';
import cashiers from './cashiers/panel.html?raw';
import ledger from './ledger/detail.html?raw';
import lookup from './lookup/panel.html?raw';
import payments from './payments/panel.html?raw';
import help from './screen/help.html?raw';
import screen from './screen/panel.html?raw';
import settings from './screen/settings.html?raw';
import type { CashierEntry } from './services';
import shifts from './shifts/panel.html?raw';
import speech from './voice/speech.html?raw';
import voicePack from './voice/voice-pack.html?raw';

/** For tests: a till with its markup, and somebody who may sell at it. */

export const cashierScope: ScopedIdentity = {
  account_key: 'ana',
  store_id: 'store-1',
  resource_id: 'shop-1',
  device_id: 'device-1',
  permission_version: 'rights-1',
  lease_id: 'lease-1',
  lease_valid: true,
  permissions: ['checkout_sale'],
  offline_lease: null,
};

/**
 * Store, shop, user and device agree with cashierScope, so the shift passes as this till's own.
 */
export const openShift: CashierShift = {
  id: 'shift-1',
  resource_id: 'shop-1',
  user_id: 'ana',
  device_id: 'device-1',
  store_id: 'store-1',
  register_code: '98',
  opening_cash_cents: 100_000,
  status: 'open',
  opened_at: '2026-05-07T12:00:00.000Z',
};

export const signedIn: CashierEntry = {
  entry_id: 'entry-1',
  shift: openShift,
  cashier: { id: 7, number: '7', name: '林小红' },
  opening_cash_cents: 100_000,
};

/** Change its fields to change who is at the till. */
export const scopeNow = { ...cashierScope };

/**
 * Keyed by the path that an include marker names; a path not listed here leaves nothing in its
 * place.
 */
const included: Record<string, string> = {
  'checkout/shifts/panel.html': shifts,
  'checkout/voice/speech.html': speech,
  'checkout/screen/help.html': help,
};

export function openTillPage(members: Partial<Services> = {}): void {
  // Undoes what an earlier test changed in scopeNow.
  Object.assign(scopeNow, cashierScope);
  // Each call copies scopeNow anew, so later changes count from the next call on. Members come
  // last and can replace both defaults.
  provide({ currentScopedIdentity: () => ({ ...scopeNow }), notice: () => {}, ...members });
  const markup = [screen, settings, lookup, payments, ledger, voicePack, cashiers].join('');
  document.body.innerHTML = markup.replace(/<!-- include ([\w./-]+) -->/g, (_, path: string) => included[path] ?? '');
}
