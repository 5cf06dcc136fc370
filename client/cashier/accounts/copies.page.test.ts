import { beforeEach, expect, test, vi } from 'vitest';
import type { ScopedIdentity } from '../../core/identity';
import { ApiError } from '../../core/requests/error';
import { provide } from '../../core/services';
import type { RosterCopies, TeamBackup } from '../../team/services';
import { element } from '../../ui/page-under-test';
import { write } from '../requests';
import { bindCashierPage, loadCashiers } from './page';
import markup from './panel.html?raw';

vi.mock('../../core/later-areas', () => ({ areaReady: async () => {} }));

const ana = { id: 1, number: '1', name: 'Ana', note: '', disabled: false };
const live = { resource_id: 'shop', version: '2', items: [{ ...ana, name: 'Ana Paz', has_password: true }] };
const api = vi.fn();
const copies = { invalidate: vi.fn(), forget: vi.fn() };
/** What the phone remembers under the present account, shop and rights. */
let kept: RosterCopies['cashiers'] | null;
let isConnected: boolean;

beforeEach(() => {
  document.body.innerHTML = `<div id="legacyCashiers">${markup}</div>`;
  kept = { resource_id: 'shop', supported: true, version: '1', total: 1, items: [ana], capabilities: {} };
  window.VarnoTeamBackup = {
    ...copies,
    cached: (kind: string) => (kind === 'cashiers' ? kept : null),
    cachedSummary: () => '12 笔',
    summaryRequest: async () => '',
    copyNote: () => '这是备份。',
    cashiersRequest: (fetch: () => Promise<unknown>) => fetch(),
  } as Partial<TeamBackup> as TeamBackup;
  provide({
    api,
    teamPanelScope: () => 'ana@shop',
    currentScopedIdentity: () => ({ account_key: 'ana', resource_id: 'shop-1' }) as ScopedIdentity,
    retryCurrentDatabaseBackup: async () => true,
    canUseSelectedDatabaseRead: () => isConnected,
  });
  api.mockReset();
  isConnected = false;
  bindCashierPage();
});

const keys = (): string[] =>
  [...document.querySelectorAll('button')].filter((key) => key.checkVisibility()).map((key) => key.textContent ?? '');
const list = (): string => element('#cashierList').textContent ?? '';

test('the phone’s copy is there to read at once, and gives way to the list of the shop', async () => {
  const seen: string[] = [];
  api.mockImplementation(async (path: string) => {
    if (path.includes('?')) return { items: [] };
    seen.push(list(), String(element<HTMLButtonElement>('#addCashier').disabled));
    return live;
  });
  await loadCashiers();
  expect(seen).toEqual([expect.stringMatching(/Ana\s.*12 笔（备份）/s), 'true']);
  expect(seen[0]).not.toContain('修改');
  expect([list(), element('#cashierCopyNote').textContent]).toEqual([expect.stringMatching(/Ana Paz.*修改/s), '']);
});

test('without the shop nothing can be changed until it is back', async () => {
  api.mockRejectedValueOnce(new Error('连接中断'));
  await loadCashiers();
  expect([element('#cashierCopyNote').textContent, keys()]).toEqual(['连不上门店。这是备份。', ['重新连接']]);
  api.mockImplementation(async (path: string) => (path.includes('?') ? { items: [] } : live));
  element('#reconnectCashiers').click();
  await vi.waitFor(() => expect(list()).toContain('Ana Paz'));
  expect(element('#reconnectCashiers').hidden).toBe(true);
});

test('a shop that is connected and slow is asked again until it answers', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  isConnected = true;
  api.mockRejectedValueOnce(new ApiError(408, { message: '门店太久没有答复' }));
  await loadCashiers();
  expect(element('#cashierCopyNote').textContent).toBe('门店还没有答复，会自动再读。这是备份。');
  api.mockImplementation(async (path: string) => (path.includes('?') ? { items: [] } : live));
  vi.advanceTimersByTime(10_000);
  await vi.waitFor(() => expect(list()).toContain('Ana Paz'));
  expect(element('#cashierCopyNote').textContent).toBe('');
  vi.useRealTimers();
});

test('who may no longer see the cashiers sees no copy either', async () => {
  api.mockImplementationOnce(async () => {
    kept = null;
    throw new ApiError(403, { message: '由店主管理' });
  });
  await loadCashiers();
  expect([list(), keys()]).toEqual([expect.not.stringContaining('Ana'), []]);
});

test('a change makes earlier answers old, and a refusal ends the copies', async () => {
  api.mockResolvedValueOnce({}).mockRejectedValueOnce(new ApiError(403, { message: '没有权限' }));
  await write('PUT', '/api/pos-cashiers/1', {});
  expect([copies.invalidate.mock.calls.length, copies.forget.mock.calls.length]).toEqual([1, 0]);
  await expect(write('PUT', '/api/pos-cashiers/1', {})).rejects.toThrow('没有权限');
  expect(copies.forget).toHaveBeenCalledOnce();
});
