/*
 * Opens the staff's page with scripted answers and checks what a person can see and what was asked
 * of the device and the server. `openStaffPage` clears all answers and the list of questions, so a
 * test sets its own answers after calling it. Answers made with `later` hold a request open while
 * something else happens, such as a lock or another scan. `texts` leaves out what is hidden; where
 * a test must know that something was really emptied, it reads the element itself.
 */
import { describe, expect, test, vi } from 'vitest';
import {
  noModuleAccess,
  onlyInStore,
  type StaffProduct,
  type StaffSession,
  staffPaths,
} from '../../../contract/staff-page';
import { ApiError } from '../../core/requests/error';
import { element } from '../../ui/page-under-test';
import { answers, asked, askedFor, later, openStaffPage, sessionOf, texts } from './page-under-test';
import { startStaffPage } from './start-up';

/**
 * The defaults show up formatted: 1234.5 as `$ 1.234,50`, and `900.000` with its unit as `900 ml`.
 */
const product = (barcode: string, retail_price = 1234.5): StaffProduct => ({
  name: `Producto ${barcode}`,
  barcode,
  specification: '900.000',
  unit: 'ml',
  retail_price,
});
const lookUp = (code: string): void => {
  element<HTMLInputElement>('#staffLookup [name="barcode"]').value = code;
  element<HTMLFormElement>('#staffLookup').requestSubmit();
};
/**
 * Cancelable, because `takeScan` marks a code as taken by preventing the default.
 */
const scan = (code: string) =>
  document.dispatchEvent(new CustomEvent('varno:scan', { detail: code, cancelable: true, bubbles: true }));
const shown = () => texts('#staffProductName, #staffProductPrice, #staffProductDetails');

test('a browser without the device’s program is sent to the login page', () => {
  vi.stubGlobal('NativeIdentity', undefined);
  const toLogin = vi.fn();
  startStaffPage(toLogin);
  expect(toLogin).toHaveBeenCalledOnce();
});

test('a device where nobody works leads to the login page, also when its program can’t', async () => {
  const call = async (operation: string) => {
    // The device refuses to go back by itself, and the page must still reach the login page.
    if (operation === 'identity.return') throw new Error('busy');
    return { can_restore: false };
  };
  vi.stubGlobal('NativeIdentity', { call, invalidate: async () => {}, generation: 0 });
  const toLogin = vi.fn();
  startStaffPage(toLogin);
  await vi.waitFor(() => expect(toLogin).toHaveBeenCalledOnce());
});

test('the password is asked for only once the session that is still open turns out to be over', async () => {
  const { promise, answer } = later<Error>();
  // Not awaited yet: it finishes when the card is visible, and that must not happen before the
  // session's answer.
  const opened = openStaffPage(null, { can_resume: true });
  // `openStaffPage` has set its own answer by the time it first waits, so this one replaces it
  // before the page asks.
  answers.set('identity.resume', () => promise);
  await vi.waitFor(() => expect(askedFor('identity.resume')).toHaveLength(1));
  expect([texts('#staffCard'), texts('#staffMessage')]).toEqual([[], ['正在登录…']]);
  // The promise is fulfilled with an error, which `call` then throws as a refusal.
  answer(new Error('登录已过期，请重新登录。'));
  await opened;
  await vi.waitFor(() => expect(texts('#staffCardAlert')).toEqual(['登录已过期，请重新登录。']));
});

test('only what is true is open', async () => {
  // The string `'true'` and the number 1 are not `true`, so team and exchange rate stay closed.
  const module_visibility = { products: true, team: 'true', exchange_rate: 1, cashier: true } as object;
  await openStaffPage(sessionOf({ module_visibility }));
  expect(texts('#staffModules .tab')).toEqual(['商品信息', '收银功能']);
  element('[data-staff-module="cashier"]').click();
  expect(texts('#staffMessage')[0]).toContain('登录柏砚，再打开“收银”');
});

test('without the right to see products there is no way to ask for one', async () => {
  await openStaffPage(sessionOf({ permissions: [] }));
  expect(texts('#staffWorkbench button')).toEqual([]);
});

test('whoever locks the page takes everything along, also what is still on its way', async () => {
  await openStaffPage(sessionOf());
  const { promise, answer } = later<StaffProduct>();
  // Keeps the lookup on its way until after the lock.
  answers.set(staffPaths.lookup, () => promise);
  lookUp('7790060023653');
  element('[data-staff-ending="lock"]').click();
  answer(product('7790060023653'));
  await vi.waitFor(() => expect(askedFor('identity.return')).toHaveLength(1));
  // The server hears of the lock before the device is asked to return; the other way round, the
  // page might be gone too early.
  expect(asked.slice(-3).map(([name]) => name)).toEqual([
    staffPaths.lookup,
    `${staffPaths.session}lock`,
    'identity.return',
  ]);
  expect(element('#staffSession').hidden).toBe(true);
  // Read from the element, since `texts` would leave out a hidden price even if it were still
  // there.
  expect(element('#staffProductPrice').textContent).toBe('');
});

// The retry key belongs to the first case alone: another try can help once the phone is in the
// store's network, but not where the right for the store is missing.
test.each([
  ['outside the store’s network the butcher', 'product_lan_view', [onlyInStore, '重试']],
  ['in the store the delivery man', 'product_internet_view', ['店内查看商品还没有开通，请联系店主。']],
])('%s reads where prices can be looked up', async (_who, permission, words) => {
  await openStaffPage(sessionOf({ permissions: [permission], module_visibility: {}, workbench_enabled: false }));
  expect(texts('#staffProducts > *')).toEqual(words);
});

describe('when she looks at the page again', () => {
  const lookAgain = async (rights: Partial<StaffSession>): Promise<void> => {
    const { promise, answer } = later<void>();
    answers.set(staffPaths.resume, () => {
      // Tells the test that the rights were asked for, not that the page has dealt with them.
      answer();
      return sessionOf(rights);
    });
    document.dispatchEvent(new Event('visibilitychange'));
    await promise;
    // A turn of the event loop lets the page finish with the reply; without it the checks could
    // see the old state.
    await new Promise((resolve) => setTimeout(resolve));
  };
  const tabs = () => texts('#staffModules .tab');

  test('what the owner has opened is there, and what she was doing stays', async () => {
    await openStaffPage(sessionOf());
    answers.set(staffPaths.lookup, product('7791'));
    lookUp('7791');
    await vi.waitFor(() => expect(shown()).toContain('Producto 7791'));
    const field = element<HTMLInputElement>('#staffSearch [name="query"]');
    field.value = 'lech';
    // Rights are read anew, but neither the card nor the search form may be reset by it.
    await lookAgain({ module_visibility: { products: true, exchange_rate: true } });
    expect(tabs()).toEqual(['商品信息', '汇率']);
    expect([shown()[0], field.value]).toEqual(['Producto 7791', 'lech']);
  });

  test('what he has closed is gone, and she reads why', async () => {
    await openStaffPage(sessionOf({ module_visibility: { products: true, calendar: true } }));
    answers.set(staffPaths.app, { items: [{ title: '交电费' }] });
    element('[data-staff-module="calendar"]').click();
    await vi.waitFor(() => expect(texts('.staff-entries li')).toEqual(['交电费']));
    // The first look changes no rights, so the open calendar must survive it.
    await lookAgain({ module_visibility: { products: true, calendar: true } });
    expect(texts('.staff-entries li')).toEqual(['交电费']);
    // The default session has products alone: the calendar closes, and the page falls back to them
    // with a message.
    await lookAgain({});
    expect([tabs(), texts('.staff-entries li'), texts('#staffMessage')]).toEqual([['商品信息'], [], [noModuleAccess]]);
  });

  test('a phone that hasn’t found the shop’s Wi-Fi yet keeps the products open', async () => {
    await openStaffPage(sessionOf({ permissions: ['view_products', 'product_lan_view'] }));
    // The module is gone from the answer, but `product_lan_view` says that products are open
    // elsewhere. The page therefore keeps them, along with the permissions it had before.
    await lookAgain({ permissions: ['product_lan_view'], module_visibility: {}, workbench_enabled: false });
    expect(texts('#staffLookup [type="submit"]')).toEqual(['查询单品']);
    // With neither of the two permissions that point elsewhere, the products really close.
    await lookAgain({ permissions: [], module_visibility: {}, workbench_enabled: false });
    expect(texts('#staffLookup [type="submit"]')).toEqual([]);
  });

  test('she is asked for her password where the session is over', async () => {
    await openStaffPage(sessionOf());
    answers.set(staffPaths.resume, new ApiError(401, { message: '登录已过期，请重新登录。', code: '' }));
    // Sent directly, because `lookAgain` would replace the refusal with a session.
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.waitFor(() => expect(texts('#staffCardAlert')).toEqual(['登录已过期，请重新登录。']));
  });
});

test('when the session is over, what was shown goes, and the password brings it back', async () => {
  await openStaffPage(sessionOf());
  answers.set(staffPaths.lookup, product('7791'));
  lookUp('7791');
  await vi.waitFor(() => expect(shown()).toContain('Producto 7791'));
  // The same lookup now fails with 401, while the card still shows the first answer.
  answers.set(staffPaths.lookup, new ApiError(401, { message: '登录已过期，请重新登录。', code: '' }));
  lookUp('7791');
  await vi.waitFor(() =>
    expect(texts('#staffCardAlert, #staffSubmit')).toEqual(['登录已过期，请重新登录。', '登录恢复']),
  );
  // Hiding the session isn't enough: the name must be gone from the element too.
  expect([element('#staffSession').hidden, element('#staffProductName').textContent]).toEqual([true, '']);

  // Signing in takes two answers, one from the device and one from the server.
  answers.set('identity.sign_in', { device_id: 'd1', store_id: 's1' });
  answers.set(staffPaths.login, sessionOf());
  element<HTMLInputElement>('#staffSignIn [name="password"]').value = 'carne-2027';
  element<HTMLFormElement>('#staffSignIn').requestSubmit();
  await vi.waitFor(() => expect(element('#staffSession').hidden).toBe(false));
});

test('the price is that of the code that was scanned last', async () => {
  await openStaffPage(sessionOf());
  const { promise, answer } = later<void>();
  answers.set(staffPaths.lookup, async ({ barcode }: { barcode: string }) => {
    // Holds back the first answer alone, so that the two later scans meet a busy page.
    if (barcode === '7791') await promise;
    // The price of 99 tells the last code from the others, which cost 1.
    return product(barcode, barcode === '7793' ? 99 : 1);
  });
  scan('7791');
  scan('7792');
  scan('7793');
  answer();
  await vi.waitFor(() => expect(shown()).toEqual(['Producto 7793', '$ 99,00', '7793 · 900 ml']));
  // `7792` was replaced by `7793` while it waited, so it is never asked for.
  expect(askedFor(staffPaths.lookup)).toEqual([{ barcode: '7791' }, { barcode: '7793' }]);
});

test('a price that belongs to an earlier code can be told from a valid one', async () => {
  await openStaffPage(sessionOf());
  answers.set(staffPaths.lookup, product('7791'));
  lookUp('7791');
  await vi.waitFor(() => expect(shown()).toContain('$ 1.234,50'));
  answers.set(staffPaths.lookup, new Error('没有找到这个条码的商品。'));
  lookUp('7799');
  await vi.waitFor(() => expect(texts('#staffMessage')).toEqual(['没有找到这个条码的商品。']));
  // The card still holds `7791` after the failed question for `7799`; the class is what sets its
  // price apart.
  expect(element('#staffProduct').classList.contains('outdated')).toBe(true);
});
