/*
 * Starts the client against a pretend server and checks what it shows and keeps when answers fail,
 * the sign-in changes or the user signs out. openPage opens the frame and provides the services,
 * with mocks for much of what surrounds the start. The tests then run initializeClient or
 * logoutCurrentUser and read the shared state, the messages in said and the requests in asked.
 * signInAs changes the cookie, which is how somebody else signs in while a page is at work.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { corePaths } from '../../../../contract/core';
import { databasePaths } from '../../../../contract/database';
import { provide, type Services, services } from '../../../core/services';
import { keepInterruptedPairing } from '../../../core/sign-in/interrupted-pairing';
import { logoutCurrentUser } from '../../../core/sign-in/sign-out';
import { handleClientInitializationFailure, initializeClient } from '../../../core/start-client';
import { state } from '../../../core/state';
import { isOtherSignIn } from '../../../database/checks/page-renewal';
import { startOverview } from '../../../database/overview/overview';
import { connectionTrace } from '../../../database/trace/trace';
import { openFrame } from './frame-under-test';

const asked = vi.fn<(path: string, options?: object) => void>();
let said: string[];

/** The page with a server behind it that answers these paths and refuses the others. */
function openPage(replies: Record<string, unknown>, answers: Partial<Services> = {}): void {
  asked.mockClear();
  // Recorded before the reply is chosen, so sentTo counts refused requests too.
  const api = async <T>(path: string, options?: object): Promise<T> => {
    asked(path, options);
    // Each caller gets a fresh copy and cannot change the data of the test.
    if (path in replies) return JSON.parse(JSON.stringify(replies[path]));
    throw new Error('服务器没有回应');
  };
  ({ said } = openFrame({ api }));
  // The answers of the test are spread last and win over these defaults.
  provide({
    loadDashboard: vi.fn(async () => {}),
    renderClientSurface: vi.fn(),
    showOverviewFailure: vi.fn(),
    showOfflineProductSearchMessage: vi.fn(),
    renderStoreCatalogs: () => {},
    renderOwnDatabaseStatus: () => {},
    schedulePosStatusRefresh: () => {},
    openSignInPage: vi.fn(),
    databaseDetection: JSON.parse('{}'),
    databaseConnectionTrace: connectionTrace.create(),
    scopedCapabilityRuntime: { merge: (user) => user, apply: () => null, clear: vi.fn(), refresh: async () => null },
    ...answers,
  });
  // Attached after provide, so that a detection object given in answers gets it as well.
  services.databaseDetection.dispose = vi.fn();
}

function signInAs(session: string): void {
  // biome-ignore lint/suspicious/noDocumentCookie: the page reads it back at once
  document.cookie = `tarvel_csrf=${session}`;
}

const sentTo = (path: string): number => asked.mock.calls.filter(([address]) => address === path).length;

beforeEach(() => {
  // Session storage and the cookie outlive a test, so both are reset for the next one.
  sessionStorage.clear();
  signInAs('first');
});
afterEach(() => {
  delete window.VarnoSunmiHandheld;
  delete window.LumatraOffline;
});

test('a page that can not learn who is signed in says so, in its bar and in a notice', async () => {
  openPage({});
  // The state is shared by the tests, so it is emptied before the failure is expected to fill it.
  state.databaseConnection = null;
  delete state.databaseDetectionPending;
  await initializeClient().catch(handleClientInitializationFailure);
  expect(state.databaseConnection).toMatchObject({ mode: 'unavailable', reason: '服务器没有回应' });
  expect(services.renderClientSurface).toHaveBeenCalledOnce();
  expect(said).toEqual(['服务器没有回应']);
});

test('a terminal reads identity, overview and databases at once, and gives up the last when the sign-in changes', async () => {
  window.VarnoSunmiHandheld = JSON.parse('{}');
  Object.assign(window.VarnoSunmiHandheld ?? {}, { enabled: () => true });
  const preloaded: unknown[] = [];
  openPage(
    {
      [corePaths.me]: { id: '1' },
      [databasePaths.dashboard]: { stores: [] },
      [databasePaths.access]: { resources: [] },
    },
    {
      loadDatabaseAccess: async (options) => {
        // The first read gets the answer that was fetched ahead. After the cookie changes the same
        // preload gives null, so an answer for the earlier sign-in is not used.
        preloaded.push(await options?.databasePreload?.read(new AbortController().signal));
        signInAs('second');
        preloaded.push(await options?.databasePreload?.read(new AbortController().signal));
        return null;
      },
    },
  );
  await initializeClient();
  expect(services.loadDashboard).toHaveBeenCalledWith(expect.objectContaining({ prefetchedData: { stores: [] } }));
  expect(preloaded).toEqual([{ resources: [] }, null]);
});

const user = { id: '1', username: 'demo', user_number: '100268', role: 'owner', display_name: '陈永兴' };
const overviewAnswers: Partial<Services> = {
  fillSettings: () => {},
  localLegacyConnection: () => null,
  selectedDatabaseResource: () => null,
  mergeAuthorizedInquiryStores: (stores) => [...stores],
  refreshCurrentLoginDeviceInfo: async () => {},
  synchronizeDatabaseBackupScope: () => {},
};

test('who has scanned something before the page knows its shop stays where that has led', async () => {
  openPage({ [corePaths.me]: user, [databasePaths.dashboard]: { current_user: user, stores: [] } }, overviewAnswers);
  startOverview();
  // Not awaited yet, because the tab has to change while the page is still opening.
  const opening = initializeClient();
  await services.switchTab('labels', { load: false });
  await opening;
  expect(document.querySelector('.tab-panel.active')?.id).toBe('labels');
});

test('a page that is still opening when somebody signs in beside it notices that it shows another one', async () => {
  openPage({ [corePaths.me]: user }, overviewAnswers);
  // Taken out before provide replaces it; reading services.api inside answer would make answer
  // call itself without end.
  const { api } = services;
  const answer = async <T>(path: string, options?: object): Promise<T> => {
    if (path !== databasePaths.dashboard) return api<T>(path, options);
    // The sign-in changes while the overview is being read, and the reply still belongs to user 1.
    signInAs('second');
    return JSON.parse(JSON.stringify({ current_user: user, stores: [] }));
  };
  provide({ api: answer });
  startOverview();
  await initializeClient();
  // The page goes on showing user 1, yet it knows that the cookie is now that of another sign-in.
  expect([state.dashboard?.current_user.id, isOtherSignIn()]).toEqual(['1', true]);
});

test.each([
  ['goes on for the owner who made it', '1', 1],
  ['is dropped when somebody else signed in', '2', 0],
])('a device code that waited for a new sign-in %s', async (_, signedIn, made) => {
  const generateDatabasePairing = vi.fn(async () => null);
  openPage({ [corePaths.me]: { id: signedIn } }, { generateDatabasePairing });
  // The pairing is kept for the user with id 1: signing in as 1 continues it once, signing in as 2
  // not at all.
  keepInterruptedPairing({ expected_user_number: '100268' }, '1');
  await initializeClient();
  expect(generateDatabasePairing).toHaveBeenCalledTimes(made);
  // The stored pairing is gone in both cases, and neither brings a message.
  expect([sessionStorage.length, said]).toEqual([0, []]);
});

const leaving = (reauth: boolean) => ({ signedOut: true, reauth });

test('signing out clears this device and leaves, even when the server does not answer', async () => {
  const clear = vi.fn(async () => {});
  window.LumatraOffline = JSON.parse('{"isOffline":false}');
  Object.assign(window.LumatraOffline ?? {}, { clear });
  openPage({});
  // The caller still gets the server's error, but by then the device is cleared and the sign-in
  // page has been asked for.
  await expect(logoutCurrentUser()).rejects.toThrow('服务器没有回应');
  expect([sentTo(corePaths.logout), clear.mock.calls.length]).toEqual([1, 1]);
  expect(services.openSignInPage, 'which ends the session that is left').toHaveBeenCalledWith(leaving(true));

  // Offline the server is not asked: the logout requests stay at one while clear rises to two, and
  // reauth is false.
  Object.assign(window.LumatraOffline ?? {}, { isOffline: true });
  await logoutCurrentUser();
  expect([sentTo(corePaths.logout), clear.mock.calls.length]).toEqual([1, 2]);
  expect(services.openSignInPage).toHaveBeenLastCalledWith(leaving(false));
});
