/*
 * Runs the check of the shop's people against the real panel markup, with the services, the list
 * of people and the store's answers replaced by stubs. The stubs read scope, resource and answer
 * anew at each call, so a test can change the connection in the middle of a check. It does so by
 * putting a function into during, which wait runs once at the named place. What the user would see
 * is then read from the page, and the requests from asked. The tests share module state, so
 * beforeEach has to put everything back.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { peoplePaths, type StaffWorkspaceReply } from '../../../contract/people';
import { startWithPage } from '../../core/later-areas';
import { ApiError } from '../../core/requests/error';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import type { PeopleListOptions, TeamBackup, TeamPeople } from '../services';
import { bindWorkspace } from './listeners';
import { loadStaffWorkspace } from './load';
import markup from './panel.html?raw';
import { invalidateTeamPanelViews } from './view';

/** What the page belongs to, and where a check has to wait. */
let scope: string;
/**
 * Null stands for no chosen store.
 */
let resource: { id: string; name: string } | null;
type Wait = 'connection' | 'read' | 'people';
/**
 * One function for each place where a check waits; it is used up when the check gets there.
 */
let during: Partial<Record<Wait, () => unknown>>;
/**
 * Called once for each request; a test makes the store refuse by letting it throw.
 */
let answer: () => unknown;
const asked = vi.fn();

/**
 * Takes the store from resource when the request is answered, not when the test sets it up. After
 * moveTo('8') it names 8 and store-of-8, as the check demands that the reply belongs to the
 * present store.
 */
const reply = (changes: Partial<StaffWorkspaceReply> = {}): StaffWorkspaceReply => ({
  state: 'ready',
  resource_id: resource?.id ?? '',
  store_id: `store-of-${resource?.id}`,
  can_enable: false,
  ...changes,
});

async function wait(place: Wait): Promise<void> {
  await Promise.resolve();
  const happening = during[place];
  // Deleted before it runs, so that the function may set itself again for the next check; deleting
  // afterwards would wipe that out.
  delete during[place];
  await happening?.();
}

const people = {
  mount: vi.fn(async (container: HTMLElement, { storeId }: PeopleListOptions) => {
    // Written before the wait, so a check that is overtaken at people has already put its store
    // into the list. The tests can then see whether that goes away again.
    container.innerHTML = `<div class="team-people-workspace">${storeId}</div>`;
    await wait('people');
  }),
  mountDraft: vi.fn(async (container: HTMLElement) => {
    container.innerHTML = '<div class="team-people-workspace">draft</div>';
  }),
  dispose: vi.fn((container: HTMLElement) => container.replaceChildren()),
  setChecking: vi.fn(),
  openCreator: vi.fn(),
} satisfies TeamPeople;

const list = (): HTMLElement => element('#storeStaffList');
const status = (): string => element('#storeStaffStatus').textContent ?? '';
const addCard = (): string => element('#storeDeviceAddBody').textContent ?? '';
const checkAgain = () => document.querySelector('[data-check-team-again]');

function moveTo(id: string): void {
  resource = { id, name: `店${id}` };
  // The first three entries stand for the session and the store. Tests append further ones to
  // change the scope while the store stays the same.
  scope = JSON.stringify(['1', 'csrf', id]);
}

startWithPage('roster-copy', () => {});

beforeEach(() => {
  vi.clearAllMocks();
  pretendHost();
  document.body.innerHTML = markup;
  during = {};
  answer = reply;
  // The state object outlives a test; a verified store left in it would change which address the
  // next one asks.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  Object.assign(state, { databaseAccess: {}, teamTarget: 'staff' });
  moveTo('7');
  window.VarnoTeamPeople = people;
  delete window.VarnoTeamBackup;
  provide({
    teamPanelScope: () => scope,
    selectedDatabaseResource: () => resource as never,
    databaseConnectionReadyForReuse: () => true,
    usingChosenDatabaseBackup: () => false,
    loadDatabaseAccess: async () => {
      await wait('connection');
      return null;
    },
    teamPeopleApi: (async (path: string, body?: unknown) => {
      // Noted before the wait, so a request counts even if its answer is never used.
      asked(path, body);
      await wait('read');
      return answer();
    }) as never,
    loadStaffWorkspace,
  });
  invalidateTeamPanelViews();
});

// After each of these three waits the check asks whether it is still current, so every test here
// runs once for each of them.
describe.each(['connection', 'read', 'people'] as const)('while a check waits for its %s', (place) => {
  test('another store is chosen: its people are shown, and none of the first', async () => {
    // The scope no longer matches, so the first check ends as outdated and a second starts. The
    // function is used up by then, and store 8 is read undisturbed.
    during[place] = () => moveTo('8');
    await expect(loadStaffWorkspace()).resolves.toMatchObject({ storeId: 'store-of-8' });
    expect(list().textContent).toBe('store-of-8');
    expect(list().hidden).toBe(false);
  });

  test('a page that has just opened learns its shop, its rights and its session one after another', async () => {
    // Three changes end three checks, one each, and the fourth runs through. That stays below the
    // five restarts that are allowed.
    during[place] = () => {
      moveTo('8');
      during[place] = () => {
        scope = JSON.stringify([...JSON.parse(scope), 'rights']);
        during[place] = () => {
          scope = JSON.stringify([...JSON.parse(scope), 'session']);
        };
      };
    };
    await expect(loadStaffWorkspace()).resolves.toMatchObject({ storeId: 'store-of-8' });
    expect(list().textContent).toBe('store-of-8');
  });

  test('the connection changes again and again: the user is asked', async () => {
    let changes = 8;
    const change = () => {
      moveTo(String(changes++));
      // Sets itself again each time, so no check ever finishes. The first one and its five
      // restarts move the store from 8 to 13; then the check gives up and offers the button.
      during[place] = change;
    };
    during[place] = change;
    await expect(loadStaffWorkspace()).resolves.toBeUndefined();
    expect(list().textContent).toBe('');
    expect(addCard()).toContain('连接已变化，请重新核对设备权限。');
    expect(checkAgain()).not.toBeNull();
  });

  test('the right to the store is withdrawn: nothing of it stays or comes', async () => {
    during[place] = () => {
      // A changed scope alone would start the check anew. The invalidation ends it for good, hence
      // undefined and no list.
      invalidateTeamPanelViews();
      scope = JSON.stringify(['1', 'csrf', '']);
    };
    await expect(loadStaffWorkspace()).resolves.toBeUndefined();
    expect(list().hidden).toBe(true);
    expect(state.staffWorkspaceVerifiedStore).toBeNull();
  });

  test('the access is taken back and given anew: the people are read again, although the first check still waits', async () => {
    bindWorkspace();
    during[place] = () => {
      invalidateTeamPanelViews();
      window.dispatchEvent(new Event('varno:catalog-connected'));
      // Never settles, so the first check can't finish and isn't awaited below. The people can
      // only come from a second one, which must not join the first.
      return new Promise(() => {});
    };
    void loadStaffWorkspace();
    await vi.waitFor(() => expect(list().textContent).toBe('store-of-7'));
  });
});

test('the way to the store changes under somebody who fills in a form: it stays as it is', async () => {
  await loadStaffWorkspace();
  people.dispose.mockClear();
  scope = JSON.stringify([...JSON.parse(scope), 'remote']);
  // The scope changes once before the check and once during it, which forces a restart. The store
  // is the same throughout, so the list must neither be disposed of nor get another scopeKey;
  // either could cost the user the form.
  during.read = () => {
    scope = JSON.stringify([...JSON.parse(scope), 'lan']);
  };
  await loadStaffWorkspace();
  expect(people.dispose).not.toHaveBeenCalled();
  const keys = people.mount.mock.calls.map(([, { scopeKey }]) => scopeKey);
  expect(new Set(keys).size).toBe(1);
});

test('who asks twice at once shares one check', async () => {
  // Even force joins the check that is already running: both get the same object, and the store is
  // asked once.
  const [first, second] = await Promise.all([loadStaffWorkspace(), loadStaffWorkspace({ force: true })]);
  expect(second).toBe(first);
  expect(asked).toHaveBeenCalledTimes(1);
});

test('a store that was found is asked for by its own id the next time', async () => {
  await loadStaffWorkspace();
  // The address by store id answers with the list of people itself, not with a workspace reply. As
  // enabled isn't false, the list is accepted and no second request by database follows.
  answer = () => ({ enabled: true, can_create: true, items: [], legacy_pending: [] });
  await loadStaffWorkspace();
  expect(asked.mock.calls.map(([path]) => path)).toEqual([
    `${peoplePaths.workspaces}7`,
    `${peoplePaths.stores}store-of-7`,
  ]);
});

describe('a check that fails', () => {
  const refuse = (code: number) => () => {
    throw new ApiError(code, { message: '门店电脑没有回应' });
  };

  test('leaves the people on screen to be read, when only the line is bad', async () => {
    await loadStaffWorkspace();
    answer = refuse(503);
    await expect(loadStaffWorkspace()).resolves.toBeUndefined();
    expect(list().textContent).toBe('store-of-7');
    // True locks the list: the people can be read but not changed.
    expect(people.setChecking).toHaveBeenLastCalledWith(list(), true);
    expect(addCard()).toContain('门店电脑没有回应');
    expect(checkAgain()).not.toBeNull();
  });

  test('takes them away, and the copies, when the right has gone', async () => {
    const forget = vi.fn();
    await loadStaffWorkspace();
    // Set only after the first check, which thus ran without copies. The refusal comes before
    // peopleApi would be needed, so the stub leaves it out.
    window.VarnoTeamBackup = {
      forget,
      cached: () => null,
      contextRequest: (read) => read?.(),
    } as Partial<TeamBackup> as TeamBackup;
    answer = refuse(403);
    await expect(loadStaffWorkspace()).resolves.toBeUndefined();
    expect(list().textContent).toContain('店7');
    expect(list().textContent).not.toContain('store-of-7');
    expect(addCard()).toContain('当前账号没有添加设备权限。');
    // A refusal is final and offers no retry, unlike the bad line above.
    expect(checkAgain()).toBeNull();
    expect(forget).toHaveBeenCalledOnce();
  });

  test('tells whoever asked, when there is nothing to show', async () => {
    answer = refuse(503);
    await expect(loadStaffWorkspace()).rejects.toThrow('门店电脑没有回应');
    expect(status()).toContain('门店电脑没有回应');
  });
});

test('a shop without a team gets one by its owner’s press, and goes on with the first person', async () => {
  answer = () => reply({ state: 'not_enabled', can_enable: true });
  await loadStaffWorkspace();
  // Changed before the press, so that the requests it causes find the team ready.
  answer = reply;
  element('[data-enable-team]').click();
  await vi.waitFor(() => expect(people.openCreator).toHaveBeenCalledWith(list()));
  // The first call belongs to the check that offered the button. The order of the rest matters:
  // create the store, enable it, then read the people.
  expect(asked.mock.calls.slice(1)).toEqual([
    [peoplePaths.createStore, { resource_id: '7', display_name: '店7' }],
    [peoplePaths.enable, { store_id: 'store-of-7' }],
    [`${peoplePaths.workspaces}7`, undefined],
  ]);
  expect(document.querySelector('[data-enable-team]')).toBeNull();
});

test('a team that is opened while the way to the shop changes is there at once', async () => {
  answer = () => reply({ state: 'not_enabled', can_enable: true });
  await loadStaffWorkspace();
  scope = JSON.stringify([...JSON.parse(scope), 'lan']);
  during.read = () => {
    scope = JSON.stringify([...JSON.parse(scope), 'session']);
    // The stub waits before it calls answer, so the request under way already gets the ready
    // reply.
    answer = reply;
  };
  element('[data-enable-team]').click();
  await vi.waitFor(() => expect(people.openCreator).toHaveBeenCalledWith(list()));
});

test('without a store new people can be prepared; once there is one, its people are shown', async () => {
  bindWorkspace();
  resource = null;
  await loadStaffWorkspace();
  expect(list().textContent).toBe('draft');
  // Without a chosen store there is no id to ask by, so the draft appears without a request.
  expect(asked).not.toHaveBeenCalled();
  moveTo('8');
  window.dispatchEvent(new Event('varno:catalog-connected'));
  await vi.waitFor(() => expect(list().textContent).toBe('store-of-8'));
});

test.each([
  ['were never checked', 'unavailable', 1],
  ['are known', 'verified', 0],
] as const)('when the line is back, a store whose devices %s is asked accordingly', async (_title, sync, times) => {
  bindWorkspace();
  const data = { enabled: true, can_create: true, items: [], legacy_pending: [], original_devices_sync: sync };
  const page = { version: 1, resource_id: '7', store_id: 'store-of-7', data };
  answer = () => reply({ initial_people: page as never });
  await loadStaffWorkspace();
  // Put in place only after the first check, so it counts just what the event causes.
  const load = vi.fn(async () => undefined);
  provide({ loadStaffWorkspace: load });
  // Listeners run before dispatchEvent returns, so the count can be read at once.
  window.dispatchEvent(new Event('varno:catalog-connected'));
  expect(load).toHaveBeenCalledTimes(times);
});

describe('on the phone', () => {
  // Returning true tells the check that saved people are on screen, which decides later whether a
  // failure leaves them there.
  const saved = (container: HTMLElement) => {
    container.innerHTML = '<section>saved</section>';
    return true;
  };
  const role = (key: string) => element<HTMLButtonElement>(`[data-device-role="${key}"]`);

  beforeEach(() => {
    pretendHost('VarnoAndroid/1.0');
    window.VarnoAndroid = { searchProductBackupProductsPage: () => '' } as never;
    window.VarnoTeamBackup = {
      showPeople: saved,
      cached: () => null,
      contextRequest: (read) => read?.(),
      peopleApi: (api) => api,
      invalidate: () => {},
    } as Partial<TeamBackup> as TeamBackup;
    // Vitest runs the returned function after each test, so the other tests don't find themselves
    // on the phone.
    return () => {
      delete window.VarnoAndroid;
      delete window.VarnoTeamBackup;
    };
  });

  test('the saved people and the roles are there before the store has answered', async () => {
    // These expectations run inside the request. If one fails, the request fails with it, the list
    // never gets store-of-7, and the last line reports it.
    during.read = () => {
      expect(list().textContent).toBe('saved');
      expect(list().hidden).toBe(false);
      expect(role('carnicero').disabled).toBe(false);
    };
    await loadStaffWorkspace();
    expect(list().textContent).toBe('store-of-7');
  });

  test('a role that was chosen early opens its form once the store has answered', async () => {
    const opened = vi.fn();
    people.mount.mockImplementationOnce(async () => {
      element('#storeDeviceAddBody').insertAdjacentHTML(
        'beforeend',
        '<div class="team-people-create"><button data-device-role="carnicero"></button></div>',
      );
      element('.team-people-create button').onclick = opened;
    });
    // The role is pressed during the request, and the changed scope then makes the check start
    // anew. The store is still 7, so the choice holds, although the button itself has left the
    // card when the form arrives.
    during.read = () => {
      role('carnicero').click();
      scope = JSON.stringify([...JSON.parse(scope), 'lan']);
    };
    await loadStaffWorkspace();
    await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce());
  });

  test('without the store and without a copy the user hears what is missing, unless the people are not his to see', async () => {
    Object.assign(state, { databaseConnection: { mode: 'unavailable' } });
    Object.assign(window.VarnoTeamBackup ?? {}, { showPeople: () => false });
    // The text thrown here must not reach the user: an error without a status, while the
    // connection is unavailable, is replaced by one about the shop's computer.
    answer = () => {
      throw new Error('请先选择门店和账号');
    };
    await expect(loadStaffWorkspace()).rejects.toThrow('门店的电脑没有连上');
    expect(status()).toContain('门店的电脑没有连上');
    // With the workspace hidden the same failure is no longer thrown, so whoever asked gets
    // undefined.
    element('#teamWorkspace').classList.add('hidden');
    await expect(loadStaffWorkspace()).resolves.toBeUndefined();
  });

  test('without the store the saved people stay, and the chosen role says what it waits for', async () => {
    answer = () => {
      throw new Error('连接请求失败');
    };
    await loadStaffWorkspace();
    expect(list().textContent).toBe('saved');
    // The failed check resolves because saved people are on screen. The role therefore gets its
    // text from the missing form, not from a rejection.
    role('carnicero').click();
    await vi.waitFor(() => expect(addCard()).toContain('连接门店后可继续填写'));
    expect(services.selectedDatabaseResource()).not.toBeNull();
  });
});
