import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cashierPaths } from '../../../contract/cashier';
import { catalogPaths } from '../../../contract/catalog';
import { usualPaymentOrder } from '../../../contract/checkout';
import { peoplePaths } from '../../../contract/people';
import { element, pretendHost } from '../../ui/page-under-test';
import { listOf, person } from '../people-under-test';
import type { TeamBackup } from '../services';
import { browser } from './page-store';

vi.mock('../../core/later-areas', () => ({ areaReady: async () => {} }));

const list = listOf(
  [
    person('ana', { device_name: 'Caja 1' }),
    person('ana', { display_name: 'twice' }),
    person('luis', { status: 'departed', job_key: 'cashier' }),
    person('till', { object_type: 'cashier_device', display_name: '' }),
  ],
  {
    job_options: { cashier: '收银员', carnicero: '肉柜员' },
    job_details: { carnicero: { label: '肉柜员', spanish: 'Carnicero', start: '6001' } },
    legacy_pending: ['ana', null].map((operator_id, index) => ({
      id: String(index),
      operator_id,
      display_name: '',
      legacy_name: `旧${index}`,
      number: '1',
      job_key: 'cashier' as const,
      status: 'active' as const,
    })),
  },
);
const both = <Value>(value: Value) => ({ android: value, windows: value });
const answers: Record<string, unknown> = {
  [cashierPaths.cashiers]: { supported: true, resource_id: 'shop', version: '1', total: 0, items: [] },
  [catalogPaths.shortcuts]: {
    supported: true,
    resource_id: 'shop',
    version: 'a'.repeat(64),
    items: [],
    categories: [],
  },
  [cashierPaths.paymentPolicy]: {
    resource_id: 'shop',
    version: null,
    methods: usualPaymentOrder.map((code) => ({ code, enabled: true })),
    platform_orders: both([]),
    platform_versions: both('b'),
    platform_enabled: both([]),
  },
  [`${peoplePaths.workspaces}shop`]: { state: 'ready', resource_id: 'shop', store_id: 's1' },
  [`${peoplePaths.profiles}?store_id=s1&search=&job_key=&status=`]: list,
};

let account = 'ana';
let mode = 'lan';
let offline = false;
const read = vi.fn(async (path: string): Promise<unknown> => answers[path] ?? Promise.reject(new Error(path)));

function start(): TeamBackup {
  const backup = browser(window);
  if (!backup) throw new Error('No bridge.');
  return backup;
}

beforeEach(() => {
  [account, mode, offline] = ['ana', 'lan', false];
  pretendHost('VarnoAndroid/1.0');
  const scope = () => JSON.stringify([account, 'c', account && 'shop', 'f', 'g', '1', 'p']);
  window.LumatraAppBridge = {
    api: read,
    teamRosterRead: read,
    teamBackupScope: () => ({ scope: scope(), offline }),
    databaseConnectionMode: () => mode,
  } as never;
  window.VarnoCashierCardSummary = { backup: async () => true };
  window.VarnoEmployeeCard = {
    render: (place, { display_name }) => place.append(display_name),
    isOriginalDevice: () => false,
  };
  document.body.innerHTML = `<section data-device-workspace-split>
    <div id="storeDeviceAddBody"><p>请等待</p></div><div id="people" hidden></div></section>`;
});
afterEach(() => {
  pretendHost();
  localStorage.clear();
  read.mockClear();
  delete window.LumatraAppBridge;
  delete window.VarnoCashierCardSummary;
  delete window.VarnoEmployeeCard;
});

test('a whole backup has people, cashiers and the settings of the tills', async () => {
  expect(await start().backup()).toMatchObject({ complete: true, settings: true, pending: [], people_count: 6 });
});

test.each<[string, () => void, string[]]>([
  [
    'a list that fails',
    () => read.mockImplementationOnce(async () => Promise.reject(new Error('连接中断'))),
    ['设备与人员名单'],
  ],
  ['no lines of the day', () => delete window.VarnoCashierCardSummary, ['离线收银资料']],
  [
    'another account meanwhile',
    () => {
      read.mockImplementationOnce(async (path) => {
        account = 'luis';
        return answers[path];
      });
    },
    ['门店权限'],
  ],
  [
    'nobody signed in',
    () => {
      account = '';
    },
    ['门店权限'],
  ],
])('a backup with %s says what is missing', async (_what, happens, pending) => {
  happens();
  expect(await start().backup()).toMatchObject({ complete: false, pending });
});

const rows = (): string[] =>
  [...document.querySelectorAll<HTMLElement>('.team-people-list > *')]
    .filter(({ hidden }) => !hidden)
    .map(({ textContent }) => textContent ?? '');

function choose(name: string, value: string): void {
  const control = element<HTMLInputElement>(`[name="${name}"]`);
  control.value = value;
  control.dispatchEvent(new Event('input', { bubbles: true }));
}

test('the saved people can be found and read, and roles chosen', () => {
  const backup = start();
  expect(backup.showPeople(element('#people'))).toBe(false);
  backup.rememberPeople(list, 's1');
  expect(backup.showPeople(element('#people'))).toBe(true);
  const pending = '旧1 原系统人员，还没有店内编号';
  expect(rows()).toEqual(['ana', 'luis', '', pending]);
  expect(element('[data-team-backup-options] button').textContent).toBe('肉柜员 Carnicero');

  choose('filter_search', ' CAJA ');
  expect(rows()).toEqual(['ana']);
  choose('filter_search', '旧');
  expect(rows()).toEqual([pending]);
  choose('filter_job', 'cashier');
  expect([rows(), element('[data-nobody-found]').textContent]).toEqual([[], '本机备份中没有匹配的人员或设备。']);
  choose('filter_search', '');
  choose('filter_status', 'deleted');
  expect(rows()).toEqual(['luis']);
});

test('another account doesn’t see them', () => {
  const backup = start();
  backup.rememberPeople(list, 's1');
  account = 'luis';
  expect([backup.showPeople(element('#people')), rows()]).toEqual([false, []]);
});

test('a phone that still shows its own products asks the shop as soon as it answers', async () => {
  [mode, offline] = ['unavailable', true];
  await expect(start().cashiersRequest()).rejects.toThrow('当前离线');
  mode = 'lan';
  expect(await start().cashiersRequest()).toBe(answers[cashierPaths.cashiers]);
});

test('a full phone gives up copies under earlier rights', () => {
  const earlier = 'varno-team-backup-v1:["earlier","people"]';
  localStorage.setItem(earlier, 'x'.repeat(5 * 1024 * 1024 - 100));
  const backup = start();
  backup.rememberPeople(list, 's1');
  expect([backup.cached('people')?.items.length, localStorage.getItem(earlier)]).toEqual([4, null]);
});

test('a browser keeps nothing, and asks as if there were no copies', async () => {
  pretendHost();
  const backup = start();
  backup.rememberPeople(list, 's1');
  account = '';
  expect(await backup.cashiersRequest()).toBe(answers[cashierPaths.cashiers]);
  account = 'ana';
  expect([backup.cached('people'), localStorage.length]).toEqual([null, 0]);
});
