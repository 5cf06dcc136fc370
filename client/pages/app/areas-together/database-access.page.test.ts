/*
 * Drives the database page through its real elements: who may see and use which database, how the
 * owner's cards follow the chosen one, how a pairing code is asked for or entered, and how an
 * address with a code binds a computer. The page object stands between the page and the server:
 * its answer decides each reply, while sent, said and asked keep the requests, messages and
 * questions for the checks. The chosen database lives in localStorage and is read again at a draw,
 * so several tests change it first and draw afterwards.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import type { DatabaseAccessData } from '../../../../contract/database';
import { ApiError } from '../../../core/requests/error';
import { applyCapabilityVisibility } from '../../../core/rights/capability-visibility';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import { openComputerBindingFromClient } from '../../../database/pairing/host-binding';
import { storeDatabase } from '../../../database/records-under-test';
import { element } from '../../../ui/page-under-test';
import { AccessPage, grantRecord, ownerAccess, settled } from './access-under-test';

/**
 * Looks at the element and its ancestors for the class named hidden; the hidden attribute or other
 * styles would go unnoticed.
 */
const isShown = (selector: string): boolean => element(selector).closest('.hidden') === null;
/**
 * Runs of white space become one blank, so line breaks in the markup do not matter to the
 * comparisons.
 */
const text = (selector: string): string => element(selector).textContent.replace(/\s+/g, ' ').trim();

/**
 * A database of somebody else, where this account may view products on the local network and do
 * nothing remotely. Tests use it wherever rights or ownership should differ from the default
 * database.
 */
const shared = storeDatabase({
  id: '8',
  name: '隔壁店',
  is_owner: false,
  access_status: 'active',
  permissions: ['view_products'],
  network_permissions: { lan: ['view_products'], remote: [] },
});

describe('the page of the database', () => {
  // Each row gives the changes, the badge and whether the note about the limit shows. A limit of 0
  // is counted as 1, so one database gives 1 / 1 and is full; with a limit of 2 there is room. One
  // that still waits for its owner is not counted, which gives 0 / 1.
  test.each<[string, Partial<DatabaseAccessData>, string, boolean]>([
    ['counts what can be used, up to one when no limit is named', { resource_limit: 0 }, '1 / 1 个', true],
    ['has room for more', { resource_limit: 2 }, '1 / 2 个', false],
    [
      'leaves out what waits for its owner',
      { resources: [{ ...shared, access_status: 'pending_owner_review' }], resource_limit: 1 },
      '0 / 1 个',
      false,
    ],
  ])('%s', (_, changes, badge, isFull) => {
    new AccessPage(ownerAccess(changes));
    expect([text('#databaseAccessCountBadge'), isShown('#databasePairingLimitNote')]).toEqual([badge, isFull]);
  });

  test('lets a device leave a database, but not the computer that keeps it', () => {
    const leave = () => document.querySelectorAll('[data-database-leave]').length;
    new AccessPage();
    expect(leave()).toBe(1);
    // The count runs over the whole document, so 0 also shows that the second page has taken the
    // place of the first, which had one such button.
    new AccessPage(ownerAccess({ host_pairing: true, host_detected: true }));
    expect(leave()).toBe(0);
  });

  test('closes the till to those whom the chosen database does not let sell', () => {
    const page = new AccessPage(ownerAccess({ resources: [shared] }));
    const till = element<HTMLButtonElement>('[data-tab="outage"]');
    // Nothing is chosen yet, so the till stays open even though the one database listed gives no
    // right to sell. The right is judged by the chosen database, which the next draw picks up from
    // localStorage.
    expect(till.disabled).toBe(false);
    localStorage.setItem('lumatraSelectedDatabaseResource', '8');
    page.draw();
    expect([till.disabled, till.title]).toEqual([true, '当前账号没有收银权限，请联系店主开通。']);
  });

  test('forgets a database that was left, and asks an owner more plainly', async () => {
    const page = new AccessPage(ownerAccess({ resources: [shared, storeDatabase()] }));
    // The chosen database is the first to be left, so its stored id must go; leaving 7 afterwards
    // must not bring a choice back.
    localStorage.setItem('lumatraSelectedDatabaseResource', '8');
    for (const id of ['8', '7']) {
      element(`[data-database-leave="${id}"]`).click();
      await settled();
    }
    expect(page.sent.map(({ method, path }) => `${method} ${path}`)).toEqual([
      'DELETE /api/database-access/resources/8',
      'DELETE /api/database-access/resources/7',
    ]);
    expect(localStorage.getItem('lumatraSelectedDatabaseResource')).toBeNull();
    // Leaving somebody else's database is called disconnecting, while an owner is asked about
    // ending the tie to the account. The first question says 好运超市 although that database is named
    // 隔壁店, so the title is not taken from the name field.
    expect(page.asked.map(({ title }) => title)).toEqual(['断开“好运超市”？', '解除“好运超市”与您账号的绑定？']);
  });
});

describe('the cards of the owner', () => {
  test('count people, not devices, and show those of the chosen database', () => {
    // Seen from database 7, the first two grants are two devices of one user, the third is revoked
    // and the fourth belongs to database 9. That leaves one account in the heading.
    const grants = [
      grantRecord(),
      grantRecord({ id: 'g2' }),
      grantRecord({ id: 'g3', user_id: '3', status: 'revoked' }),
      grantRecord({ id: 'g4', user_id: '4', resource_id: '9' }),
    ];
    const authorization_resources = ['7', '9'].map((id) => ({ id, name: id }));
    new AccessPage(ownerAccess({ grants, authorization_resources }));
    expect(text('#databaseManagedUserHeading')).toBe('1个账号');
    const select = element<HTMLSelectElement>('#databaseAuthorizationResource');
    // Shown by hand, as if a code had just been made; choosing another database must hide it,
    // because that code was for the former one.
    element('#databaseAccessPairingResult').classList.remove('hidden');
    select.value = '9';
    // Setting the value from a script fires no event, so the change has to be sent separately.
    select.dispatchEvent(new Event('change'));
    expect(isShown('#databaseAccessPairingResult')).toBe(false);
    // Only the grant g4 belongs to database 9, hence one edit button.
    expect([...document.querySelectorAll('[data-device-grant-edit]')]).toHaveLength(1);
  });

  test('are those of the shop that another window has chosen', () => {
    const authorization_resources = ['7', '9'].map((id) => ({ id, name: id }));
    const grants = [grantRecord(), grantRecord({ id: 'g4', user_id: '4', resource_id: '9' })];
    const page = new AccessPage(ownerAccess({ grants, authorization_resources }));
    const shownIds = (): unknown[] =>
      [...document.querySelectorAll<HTMLElement>('[data-device-grant-edit]')].map(
        ({ dataset }) => dataset.deviceGrantEdit,
      );
    // No change event is sent here: the stored id alone changes between two draws. The second draw
    // must bring both the list and the select over to 9, and not keep the 7 that the select
    // already showed.
    localStorage.setItem('lumatraSelectedDatabaseResource', '7');
    page.draw();
    localStorage.setItem('lumatraSelectedDatabaseResource', '9');
    page.draw();
    expect([shownIds(), element<HTMLSelectElement>('#databaseAuthorizationResource').value]).toEqual([['g4'], '9']);
  });

  test('are not for members of the staff', () => {
    new AccessPage(ownerAccess({ authorization_available: false, authorization_resources: [] }));
    // The same page, without any database to authorize, is shown to an owner and hidden from a
    // member, so here the role decides and not the empty list.
    applyCapabilityVisibility({ role: 'owner' });
    expect(isShown('#databaseAccessOwnerPanel')).toBe(true);
    applyCapabilityVisibility({ role: 'member' });
    expect(isShown('#databaseAccessOwnerPanel')).toBe(false);
  });

  test('are drawn as text, with the device matrix and without', () => {
    // Text that would become an image if it were parsed as HTML. It is put into names, numbers,
    // the audit message and the shop, so one image anywhere in the document tells that some place
    // took it as markup.
    const markup = '<img src=x>';
    const names = { display_name: markup, device_name: markup, device_model: markup, user_number: markup };
    const audit = { message: markup, actor_name: markup, device_name: markup, created_at: '', allowed: true };
    // The device id begins with a quote and a closing bracket, which would end an attribute if it
    // were pasted in unescaped. The audit type is one the page does not know; it goes through
    // JSON.parse, whose result has type any, to get past the type check. The line must then still
    // be drawn from its message.
    const access = ownerAccess({
      grants: [grantRecord({ ...names, device_id: '"><img src=x>' })],
      audit_events: [{ ...audit, type: JSON.parse('"unheard_of"') }],
      resources: [storeDatabase({ name: markup, shop_name: markup })],
    });
    const page = new AccessPage(access);
    expect(document.querySelector('img')).toBeNull();
    expect(text('#databaseAccessAuditList')).toBe('<img src=x> · <img src=x> · <img src=x>');
    // Without the matrix on window the page draws its grants another way, which has to treat names
    // as text too. The matrix is put back because window is shared with the tests that follow.
    const matrix = window.VarnoDevicePermissionMatrix;
    delete window.VarnoDevicePermissionMatrix;
    page.draw();
    window.VarnoDevicePermissionMatrix = matrix;
    expect(document.querySelector('img')).toBeNull();
    expect(text('#databaseAccessGrantList')).toContain('<img src=x>');
  });
});

describe('a code for another account', () => {
  // Looked up at each use, since every new page object brings a new form.
  const form = () => element<HTMLFormElement>('#databaseAccessPairingForm');
  async function askFor(account: string): Promise<void> {
    element<HTMLInputElement>('[name="expected_user_number"]').value = account;
    // Unlike submit(), requestSubmit() runs the validation of the form and fires its submit event,
    // which the page's handler needs.
    form().requestSubmit();
    await settled();
  }

  test('is asked for with the ticked rights, and shown', async () => {
    const page = new AccessPage();
    // An account of blanks counts as empty: the page asks for a number or name and sends nothing.
    await askFor(' ');
    expect(page.said).toEqual(['请填写对方的用户编号或用户名']);
    page.answer = () => ({ pairing_code: '12345678' });
    await askFor(' <b>ana</b> ');
    // Matching an array also compares its length, so this single entry shows that the blank try
    // sent no request. The account arrives without the blanks around it, and the rights are those
    // ticked in the form.
    expect(page.sent).toMatchObject([
      {
        path: '/api/database-access/pairing-codes?resource_id=7',
        body: { expected_user_number: '<b>ana</b>', expires_minutes: 10, lan_read: true, remote_read: false },
      },
    ]);
    expect(text('.pairing-code')).toBe('12345678');
    // The account is found with its angle brackets in the text, so it was not taken for bold type.
    expect(text('#databaseAccessPairingResult')).toContain('仅 <b>ana</b> 可以领取');
  });

  test('makes nobody one of the staff unasked, and who is one stays it at a further device', async () => {
    const page = new AccessPage(ownerAccess({ grants: [grantRecord({ staff_role: 'manager' })] }));
    const role = element<HTMLSelectElement>('[name="staff_role"]', form());
    const name = (account: string): void => {
      const field = element<HTMLInputElement>('[name="expected_user_number"]');
      field.value = account;
      field.dispatchEvent(new Event('change', { bubbles: true }));
    };
    expect(role.value).toBe('external');
    // A role picked by hand must survive the naming of an account that has no grant yet.
    role.value = 'employee';
    name('luis');
    expect(role.value).toBe('employee');
    // This account already has a grant as manager, so its role is filled in over the one picked by
    // hand.
    name('ANA');
    expect(role.value).toBe('manager');
    // The manager role came from the account before, so it must not pass to an unknown one: the
    // role falls back to external, and that is what is sent.
    name('marta');
    page.answer = () => ({ pairing_code: '12345678' });
    await askFor('marta');
    expect(page.sent.at(-1)?.body).toMatchObject({ staff_role: 'external' });
  });

  test('is not shown when the owner has chosen another database meanwhile', async () => {
    const page = new AccessPage();
    // The form moves to database 9 while the request for 7 is being answered, so the code comes
    // back for a database that is no longer chosen. It is dropped without a message, since nothing
    // went wrong.
    page.answer = () => {
      form().dataset.authorizationResource = '9';
      return { pairing_code: '12345678' };
    };
    await askFor('ana');
    expect([isShown('#databaseAccessPairingResult'), page.said]).toEqual([false, []]);
  });

  // A computer that is itself bound as host and has no database to authorize; the tests below ask
  // for their codes from there.
  const atHost = { host_pairing: true, host_bound: true, authorization_resources: [] };
  // Makes an answer that throws when the request arrives: status 409 when a code is given, 403
  // without one. The message is the text the page is expected to say.
  const refuse = (code: string, message: string) => () => {
    throw new ApiError(code ? 409 : 403, { message, code });
  };

  test('waits once for a new sign-in', async () => {
    const page = new AccessPage(ownerAccess(atHost));
    page.answer = refuse('', '请重新登录后再试');
    await askFor('ana');
    expect(services.openSignInPage).toHaveBeenCalledWith({ reauth: true });
    // The request is kept in sessionStorage so that it can go on after the sign-in, which leaves
    // this page.
    const kept = JSON.parse(sessionStorage.getItem('varno-database-pairing-reauth') ?? 'null');
    expect(kept).toMatchObject({ expected_user_number: 'ana' });

    // The second try is told that a sign-in was already attempted, and the server still refuses.
    // It must end with the message and an emptied store; opening the sign-in page again would send
    // the owner round in circles.
    await services.generateDatabasePairing(kept, null, { reauthAttempted: true });
    expect([sessionStorage.length, page.said.at(-1)]).toEqual([0, '请重新登录后再试']);
    expect(services.openSignInPage).toHaveBeenCalledOnce();
  });

  test('replaces the former computer only when the owner agrees, and asks once', async () => {
    const page = new AccessPage(ownerAccess(atHost));
    page.answer = refuse('DATABASE_HOST_EXISTS', '已经有一台数据库主机');
    // The owner declines, so there is neither a second request nor an error message: saying no is
    // not a failure.
    page.confirm = () => false;
    await askFor('ana');
    expect([page.sent.length, page.said]).toEqual([1, []]);
    page.confirm = () => true;
    await askFor('ana');
    // The first undefined is the declined try. The second try is refused, the owner agrees, and it
    // is sent once more with the flag to replace the host.
    expect(page.sent.map(({ body }) => body.replace_existing_host)).toEqual([undefined, undefined, true]);
    // Two questions for two tries: the refusal of the replacing request is said as a message and
    // not asked about again, which would otherwise loop.
    expect([page.asked.length, page.said]).toEqual([2, ['已经有一台数据库主机']]);
    // After the last refusal the button must work again, or the owner could not retry.
    expect(element<HTMLButtonElement>('[type="submit"]', form()).disabled).toBe(false);
  });
});

test('an entered code opens its database, which is read anew even when the code names none', async () => {
  const page = new AccessPage();
  const enter = async () => {
    element<HTMLInputElement>('#databaseAccessClaimForm [name="pairing_code"]').value = '12345678';
    element<HTMLFormElement>('#databaseAccessClaimForm').requestSubmit();
    await settled();
  };
  // The first reply names database 8, which becomes the chosen one. The second brings only a
  // message, so 8 stays chosen, yet the databases are loaded after both. Without a message of its
  // own, a reply gets the standard one.
  page.answer = () => ({ resource: { id: '8' } });
  await enter();
  page.answer = () => ({ message: '申请已提交' });
  await enter();
  expect(localStorage.getItem('lumatraSelectedDatabaseResource')).toBe('8');
  expect(services.loadDatabaseAccess).toHaveBeenCalledTimes(2);
  expect(page.said).toEqual(['已连接商品数据库', '申请已提交']);
});

describe('a page opened to bind a computer', () => {
  afterEach(() => {
    // Later tests need the real clock and an address without a hash, or a leftover code could be
    // taken up again.
    vi.useRealTimers();
    history.replaceState(null, '', location.pathname + location.search);
  });

  // The expected values are whether the page opened, how many requests went out, and whether the
  // hash is still in the address. A code of exactly eight digits is used up by an owner; a member
  // leaves it in place and sends nothing. With nine digits the hash is not taken for a code at
  // all.
  test.each([
    ['binds it for an owner without a database', '#client-pair=12345678', 'owner', [true, 1, '']],
    ['leaves the code for an owner when a member opens it', '#client-pair=12345678', 'member', [true, 0, 'kept']],
    ['opens as usual on nine digits', '#client-pair=123456789', 'owner', [false, 0, 'kept']],
    ['shows the database page when that is asked for', '#database', 'member', [true, 0, '']],
  ] as const)('%s', async (_, hash, role, expected) => {
    // Timers set during the opening do not fire by themselves here, so the awaited call must
    // finish without waiting for one.
    vi.useFakeTimers();
    const page = new AccessPage(ownerAccess({ resources: [] }));
    const capabilities = JSON.parse('{}');
    // The role is set on the existing account after the page is built, because the opening reads
    // it from the shared state.
    Object.assign(state.account ?? {}, { role, capabilities, scoped_capabilities_resolved: true });
    history.replaceState(null, '', hash);
    const wasOpened = await openComputerBindingFromClient();
    expect([wasOpened, page.sent.length, location.hash && 'kept']).toEqual(expected);
  });

  test('keeps the code for another try when it was refused, and says so', async () => {
    const page = new AccessPage(ownerAccess({ resources: [] }));
    page.answer = () => {
      throw new ApiError(400, { message: '连接码已过期' });
    };
    history.replaceState(null, '', '#client-pair=12345678');
    await openComputerBindingFromClient();
    // The server's own reason follows the fixed words, and the code is already in the form, so the
    // owner can try again without typing it.
    expect(page.said.at(-1)).toBe('自动连接门店主机没有成功：连接码已过期');
    expect(isShown('#posNodePairingPanel')).toBe(true);
    expect(element<HTMLInputElement>('#posNodePairingForm [name="pairing_code"]').value).toBe('12345678');
  });

  test('a reading that fails after the binding does not make it a failure', async () => {
    vi.useFakeTimers();
    const page = new AccessPage(ownerAccess({ resources: [] }));
    provide({
      // Fails in the reading that follows a binding which has already succeeded. The last message
      // must still be the success, or the owner would try to bind the same computer twice.
      loadDashboard: async () => {
        throw new Error('没有读到');
      },
    });
    history.replaceState(null, '', '#client-pair=12345678');
    await openComputerBindingFromClient();
    expect(page.said.at(-1)).toBe('这台电脑已连接到您的账号');
  });
});
