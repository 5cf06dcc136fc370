/*
 * Tests the account cards on a settings form drawn from the real card markup, with stubs for the
 * server and the other services. Typing goes through real input events, because the code under
 * test tells typed fields from filled ones by them. `sent` collects the requests that name a
 * method, `login` is the answer to the next login test, and `shop` says which shop is chosen.
 * These are reset before each test, which starts with nothing stored for one wholesaler.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CrawlerCredential, LoginTest, ShopAccounts } from '../../../contract/crawlers';
import type { Dashboard } from '../../../contract/database';
import { supplierNames } from '../../../contract/purchase';
import type { ScopedIdentity } from '../../core/identity';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { wholesalerCards } from '../wholesalers';
import {
  fillSettings,
  loadSavedSupplierIdentities,
  rememberTyping,
  saveSupplierFromCard,
  showAccounts,
} from './accounts';
import { wholesalerCard } from './card-markup';
import { keepShopAccounts } from './shop-accounts';

const notice = vi.fn();
const sent: (readonly [path: string, body: unknown])[] = [];
let login: LoginTest;
let shop: string;

async function api(path: string, { method, json }: ApiOptions = {}): Promise<unknown> {
  // Plain reads carry no method and are left out of `sent`, so an empty list means that nothing
  // was saved or tested.
  if (method) sent.push([path, received(json)]);
  if (path.endsWith('/login-test')) return login;
  // Also the answer to saving, so after the first save the wholesaler counts as having a password.
  return { configured: true, identifier: 'ana@super.test', has_password: true } satisfies CrawlerCredential;
}

const accounts = (vital: CrawlerCredential): Partial<ShopAccounts> => ({
  crawler_credentials: { vital } as ShopAccounts['crawler_credentials'],
  crawler_contact: { configured: false, name: '', tax_id: '', phone: '', email: '' },
});
function show(credential: CrawlerCredential): void {
  // Kept first, because `showAccounts` takes no argument and reads what was kept.
  keepShopAccounts(accounts(credential));
  showAccounts();
}
const nothing: CrawlerCredential = { configured: false, identifier: '', has_password: false };
const stored: CrawlerCredential = { configured: true, identifier: 'ana@super.test', has_password: true };

const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const line = (supplier: string): string[] => {
  const { textContent, classList } = element(`[data-login-test="${supplier}"]`);
  // The text followed by the classes that tell the result. A list with the text alone therefore
  // means neither passed nor failed.
  return [textContent, ...classList].filter((text) => text !== 'crawler-test-result');
};
const save = (supplier: string): Promise<void> =>
  saveSupplierFromCard(supplier, element<HTMLButtonElement>(`[data-save-supplier="${supplier}"]`));

function type(name: string, text: string): void {
  field(name).value = text;
  // Setting a value fires nothing by itself. The event bubbles up to the form, whose listener
  // marks the field as typed in.
  field(name).dispatchEvent(new Event('input', { bubbles: true }));
}

beforeEach(() => {
  document.body.innerHTML = `<form id="settingsForm">${wholesalerCards.map((card) => wholesalerCard(card).text).join('')}</form>`;
  element('#settingsForm').addEventListener('input', rememberTyping);
  provide({ api: api as never, notice, supplierLabel: (key) => supplierNames[key] ?? key });
  provide({ renderOwnDatabaseStatus: () => {}, loadDashboard: async () => {} });
  // Reads `shop` at each call, so a test changes shops just by assigning it.
  provide({ currentScopedIdentity: () => ({ resource_id: shop }) as ScopedIdentity });
  notice.mockClear();
  sent.length = 0;
  shop = '7';
  login = { message: '登录成功', success: true, needs_attention: false };
  // Comes last, since it needs both the fields in the page and the services provided above.
  show(nothing);
});

// The first save stops at the missing password before any request. The second sends the address
// trimmed and the password with its spaces, then empties the field; the third leaves the password
// out, which is allowed because the second one's answer said that one is stored.
test('a first password is needed, and later an empty one keeps what is stored', async () => {
  type('vital_email', ' ana@super.test ');
  await save('vital');
  expect(sent).toEqual([]);
  expect(line('vital')).toEqual([expect.stringContaining('登录密码'), 'is-failed']);
  type('vital_password', ' clave ');
  await save('vital');
  await save('vital');
  expect(sent.filter(([path]) => path.endsWith('/credentials')).map(([, body]) => body)).toEqual([
    { email: 'ana@super.test', password: ' clave ' },
    { email: 'ana@super.test' },
  ]);
  expect(field('vital_password').value).toBe('');
  expect(line('vital')).toEqual(['登录成功', 'is-passed']);
});

// Both have `success` false, and `needs_attention` decides: the login that was never tried shows
// its message without the failed class, and its notice isn't marked as an error.
test.each([
  ['refused', { success: false, needs_attention: false }, ['x', 'is-failed'], true],
  ['never tried', { success: false, needs_attention: true }, ['x'], false],
])('a login that was %s', async (_, result, shown, isError) => {
  login = { message: 'x', ...result };
  type('tokin_username', 'ana');
  type('tokin_password', 'clave');
  await save('tokin');
  expect(line('tokin')).toEqual(shown);
  expect(notice.mock.calls).toEqual([['x', isError]]);
});

test('the contact needs all four once', async () => {
  // Three of the four are typed, so the message names the fourth and the cursor goes there.
  for (const name of ['name', 'tax_id', 'phone']) type(name, '1');
  await save('carrefour');
  expect(line('carrefour')).toEqual(['请填写邮箱。', 'is-failed']);
  expect(document.activeElement).toBe(field('email'));
});

test('another shop’s accounts are never shown, not even while the chosen one’s can’t be read', async () => {
  show(stored);
  // From here the chosen shop differs from the one whose accounts were kept, and each read fails,
  // so nothing correct can arrive to cover up the old values.
  shop = '8';
  provide({ api: () => Promise.reject(new Error('网络中断')) });
  await loadSavedSupplierIdentities();
  const dashboard = accounts(stored) as Dashboard;
  state.dashboard = dashboard;
  // The dashboard handed over does hold a stored account, yet neither the field nor the status may
  // show it.
  fillSettings(dashboard);
  expect([field('vital_email').value, element('#vitalStatus').textContent]).toEqual(['', '']);
});

test('what the user is typing outlives the dashboard, and not the next opening of the page', async () => {
  type('vital_email', 'luz@');
  type('vital_password', 'nue');
  show(stored);
  // `show` brings stored values, but both fields were typed in and keep their text. The status
  // line is no input and does change.
  expect([field('vital_email').value, field('vital_password').value]).toEqual(['luz@', 'nue']);
  expect(element('#vitalStatus').textContent).toBe('Vital 凭据已保存');
  // Opening the page forgets the typing, so the stored address comes back and the half-typed
  // password goes.
  await loadSavedSupplierIdentities();
  expect([field('vital_email').value, field('vital_password').value]).toEqual(['ana@super.test', '']);
});
