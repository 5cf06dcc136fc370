/*
 * Runs the real page markup and startHostPage against a scripted server, with only the timeouts
 * faked so that waiting costs no time. Each test lines up the status replies through open, lets 20
 * seconds pass, and then looks at the page or at the pairing requests the server received. Answers
 * for the pairing code or for configure must be scripted before the step that asks for them, which
 * is often open itself.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type HostStatus, storeHostPaths } from '../../../contract/store-host';
import { offline, ScriptedServer, signIn } from '../../core/requests-under-test';
import { element } from '../../ui/page-under-test';
import { json, refusal } from '../database-setup/scripted-host-under-test';
import { startHostPage } from './host-page';
import markup from './index.html?raw';

const verified: Partial<HostStatus> = { verified: true, ready: true, product_count: 5000, device_name: 'CAJA' };
const bound: Partial<HostStatus> = { ...verified, bound: true, database_online: true, account_name: '陈永兴' };
const code = () => json({ pairing_code: '12345678', expires_at: '2026-09-07T18:30:00Z' });

let server: ScriptedServer;
const confirm = vi.fn(async () => true);

// The cookie holds a%3Db so that the CSRF test can see it arrive decoded as a=b. The central
// address carries a path and a query on purpose: the link to the main page must have lost both.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  vi.stubGlobal('LumatraDialog', { confirm });
  signIn('a%3Db');
  const body = markup.slice(markup.indexOf('<main'), markup.indexOf('</body>'));
  document.body.innerHTML = body.replace('{central_url}', 'http://varno.test/login?x=1');
});
// The stubbed fetch and dialog are globals, so they would leak into the next test if they stayed.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The last status is repeated as long as the page asks. */
async function open(statuses: object[], address = '/device-setup'): Promise<void> {
  // The address must be set first, because startHostPage reads the from parameter out of location.
  history.replaceState(null, '', address);
  const last = statuses.at(-1) ?? {};
  // Twenty copies of the last status are enough for the longest run here, which reads it 16 times.
  server.answer(storeHostPaths.status, ...[...statuses, ...Array(20).fill(last)].map((status) => json(status)));
  // Not awaited: startHostPage may be waiting for a faked timeout, which passes only when the next
  // line advances the clock.
  void startHostPage();
  await vi.advanceTimersByTimeAsync(20_000);
}
const text = (id: string): string => element(`#${id}`).textContent.replace(/\s+/g, ' ').trim();
const requests = () => server.to(storeHostPaths.pairingCode);
const pairButton = (): HTMLButtonElement => element('#pairButton');

it.each<[string, object, string]>([
  ['only the value true counts as verified', { ...verified, verified: 1 }, '请确认这台电脑是否是数据库主机'],
  ['known but not reached', { database_configured: true }, '但目前连接失败'],
  ['a new account is on its way', { ...bound, pairing_pending: true }, '新管理账号连接已准备好设备：CAJA'],
  ['an account is on its way', { ...verified, prepared: true }, '管理账号连接已准备好'],
  ['bound', bound, '商品数据库在线'],
  ['names with markup are text', { ...bound, account_name: '<b>Li</b>' }, '管理账号：<b>Li</b>'],
  ['a count that is none', { ...bound, product_count: 'muchos' }, '共 未知 件商品'],
  ['no count', { ...bound, product_count: undefined }, '共 0 件商品'],
])('shows how the computer stands: %s', async (_case, status, expected) => {
  // Only the unverified rows use this answer, as they go on to configure. Coming from the
  // assistant keeps the verified but unbound rows from asking for a pairing code that nobody has
  // scripted.
  server.answer(storeHostPaths.configure, json({}));
  await open([status], '/device-setup?from=database-setup');
  expect(text('currentBinding')).toContain(expected);
});

it('prepares the connection by itself and leads to the main page with the code', async () => {
  server.answer(storeHostPaths.pairingCode, code());
  await open([verified]);
  const [request] = requests();
  expect(JSON.parse(request?.body ?? '')).toMatchObject({ device_name: '', rebind: false });
  expect(request?.headers.get('X-CSRF-Token')).toBe('a=b');
  expect(element<HTMLAnchorElement>('#continueClientPairing').href).toBe('http://varno.test/#client-pair=12345678');
  // The code travels in the link's fragment alone; the visible text gives just the time it is
  // valid.
  expect(document.body.textContent).not.toContain('12345678');
});

it('waits for the key when the user comes from the set-up assistant', async () => {
  server.answer(storeHostPaths.pairingCode, refusal(400, '', '设备名称过长。'));
  await open([verified], '/device-setup?from=database-setup');
  expect(requests()).toEqual([]);
  pairButton().click();
  await vi.advanceTimersByTimeAsync(0);
  expect(text('pairingStatus')).toBe('设备名称过长。');
  expect(pairButton().disabled).toBe(false);
});

it('takes the computer from another account only when that is confirmed', async () => {
  await open([bound]);
  // Holds for the first click only; the second falls back to the default, which confirms. That
  // second click also shows that declining unlocked the button again.
  confirm.mockResolvedValueOnce(false);
  pairButton().click();
  await vi.advanceTimersByTimeAsync(0);
  expect(requests()).toEqual([]);
  server.answer(storeHostPaths.pairingCode, code());
  pairButton().click();
  await vi.advanceTimersByTimeAsync(0);
  expect(JSON.parse(requests()[0]?.body ?? '')).toMatchObject({ rebind: true });
});

it('stays locked when the database went away while the code was made', async () => {
  server.answer(storeHostPaths.pairingCode, code());
  // The second status is the one read after the code has arrived, so the link has been offered and
  // must be hidden again.
  await open([verified, { verified: false }]);
  expect(pairButton().disabled).toBe(true);
  expect(element('#continueClientPairing').classList).toContain('hidden');
});

it('opens its key again when the computer has fallen silent', async () => {
  // A promise that never settles stands for the silent computer. At 20 seconds the button is still
  // locked, and by 50 seconds the time limit must have released it.
  server.answer(storeHostPaths.pairingCode, () => new Promise(() => {}));
  await open([verified]);
  expect(pairButton().disabled).toBe(true);
  await vi.advanceTimersByTimeAsync(30_000);
  expect([text('pairingStatus'), pairButton().disabled]).toEqual(['连接请求超时，请检查网络后重试', false]);
});

it('gives up after fifteen looks, and looks again on request', async () => {
  server.answer(storeHostPaths.configure, json({ message: '正在读取' }), offline());
  await open([{ verified: false }]);
  // One read comes from startHostPage and fifteen from the loop in autoConfigureDatabase. The
  // second configure answer fails before any further read, so the retry needs no time to pass.
  expect(server.to(storeHostPaths.status)).toHaveLength(16);
  expect(element('#databaseCredentialsStatus').classList).toContain('error');
  element('#retryAutoDatabaseCheck').click();
  await vi.advanceTimersByTimeAsync(0);
  expect(text('databaseCredentialsStatus')).toBe('Failed to fetch');
});
