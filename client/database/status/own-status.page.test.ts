/*
 * Runs the status panel on a small page against a scripted store, whose replies each test sets up.
 * Results are read from the page's classes and texts, from the notices, and from how often the two
 * database addresses were requested. Fake timers move the time, so the expected counts follow from
 * the intervals of 3 and 15 seconds in the panel.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { leavePage, openPageAt, ScriptedStore, startUp } from '../connection-under-test';
import { databaseHost, overview, storeDatabase } from '../records-under-test';
import { hostPart } from './own-status';

let store: ScriptedStore;
const statusReads = () => store.count('GET /api/database-hosts/own');
const accessReads = () => store.sent.filter((request) => request === 'GET /api/database-access').length;

beforeEach(() => {
  store = new ScriptedStore();
  openPageAt(store);
  document.body.innerHTML = `
    <div id="headerPosSyncCard" class="checking"><button id="posSyncButton"></button></div>
    <p id="priceSearchDbAlert" class="hidden"></p>`;
});
afterEach(leavePage);

const card = () => document.querySelector('#headerPosSyncCard')?.className;
const alert = () => document.querySelector('#priceSearchDbAlert');

describe('the status of the own database', () => {
  it.each([
    ['online', {}, 'online', ''],
    ['down', { online: false, connection_online: false }, 'offline', '本店数据库电脑不在线（最后检查：'],
    ['up without its database', { connection_online: false }, 'offline', '商品数据库没有连接'],
  ])('with its computer %s', (_title, host, expected, text) => {
    services.renderOwnDatabaseStatus(overview({ own_database_host: databaseHost(host) }));
    expect(card()).toBe(expected);
    expect(alert()?.textContent).toContain(text);
    // Any text contains the empty string, so for the online case only this line proves that no
    // alert is shown.
    expect(alert()?.classList.contains('hidden')).toBe(text === '');
  });

  it('is read now and then while all is well, often when it is not, and never unseen', async () => {
    store.ownHost = databaseHost();
    state.dashboard = overview();
    services.schedulePosStatusRefresh();
    // Nothing is online yet, so the first turn comes after 3 seconds. It finds a healthy host,
    // which puts the next turn at about 18 seconds; the 14 seconds that follow end at 17.1 and add
    // no read.
    await vi.advanceTimersByTimeAsync(3100);
    expect(statusReads()).toBe(1);
    await vi.advanceTimersByTimeAsync(14_000);
    expect(statusReads()).toBe(1);
    store.ownHost = databaseHost({ online: false });
    // The turn at about 18 seconds finds the host down, and from then on one follows every 3
    // seconds, which makes more than two reads by 27.1 seconds.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(statusReads()).toBeGreaterThan(2);
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    const before = statusReads();
    await vi.advanceTimersByTimeAsync(60_000);
    // A timer set while the page was visible may still fire once; after that turn no new one is
    // set.
    expect(statusReads()).toBeLessThanOrEqual(before + 1);
    visibility.mockRestore();
  });

  it('warns once when the computer drops off, and looks for it anew', async () => {
    store.ownHost = databaseHost();
    state.dashboard = overview({ own_database_host: store.ownHost });
    await startUp();
    expect(state.databaseConnection?.mode).toBe('lan');
    // The computer, its status reply and the access reply must all tell of the same loss, or the
    // new check could still find a connection.
    store.host.isUp = false;
    store.ownHost = databaseHost({ online: false });
    store.access.resources = [storeDatabase({ online: false })];
    services.schedulePosStatusRefresh();
    await vi.advanceTimersByTimeAsync(30_000);
    // Several turns fit into 30 seconds, but only the first one sees the change from online to
    // offline.
    expect(services.notice).toHaveBeenCalledExactlyOnceWith('本店商品数据库刚刚断开，请检查数据库电脑', true);
    expect(state.databaseConnection).toMatchObject({ mode: 'unavailable', reason: '数据库电脑没有响应' });
    // One read belongs to the start and one to the check that the loss sets off.
    expect(accessReads()).toBe(2);
  });

  it("never checks the connection for want of a host when the database is someone else's", async () => {
    store.access.resources = [storeDatabase({ is_owner: false, access_status: 'active' })];
    state.dashboard = overview();
    await startUp();
    expect(state.ownDatabaseClass).toBe('online');
    services.schedulePosStatusRefresh();
    await vi.advanceTimersByTimeAsync(60_000);
    // Shows that the refresh was really running, so the single access read below isn't due to an
    // idle timer.
    expect(statusReads()).toBeGreaterThan(2);
    // Neither the reply nor the dashboard names an own host, so `hadHost` stays false and no check
    // follows the one at the start.
    expect(accessReads()).toBe(1);
  });
});

// The rows cover an address with a port, a scheme and host to be normalised, an address without a
// scheme, which `URL` can't parse, and a blank one.
it.each([
  ['http://192.168.1.20:3001/x', '192.168.1.20:3001'],
  ['HTTP://caja/x', 'caja'],
  ['192.168.1.20/x', '192.168.1.20'],
  [' ', ''],
])('of the address %s only the host is shown', (address, expected) => {
  expect(hostPart(address)).toBe(expected);
});
