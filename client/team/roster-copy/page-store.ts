import { cashierPaths } from '../../../contract/cashier';
import { catalogPaths } from '../../../contract/catalog';
import { peoplePaths, type StaffWorkspaceReply, type TeamPeopleList } from '../../../contract/people';
import type { AppBridge } from '../../core/bridge/app-bridge';
import { isAndroidApp } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { shortDayAndTime } from '../../ui/dates/buenos-aires-time';
import type { RosterBackupResult, RosterKind, SettingReplies, TeamBackup } from '../services';
import { contextOf } from './context';
import { deviceStorage, noStorage } from './device-storage';
import type { TeamBackupContext } from './reads';
import { matchesPerson, showSavedPeople } from './saved-people';
import { create, type TeamBackupOptions, type TeamBackupStore } from './store';

const preserving = { preserveDatabaseSessionOnForbidden: true };

const settings = {
  shortcuts: { label: '分类快捷键', path: catalogPaths.shortcuts },
  payment: { label: '付款方式', path: cashierPaths.paymentPolicy },
} satisfies Record<keyof SettingReplies, object>;

const rightsPending = ['门店权限'];

/** The copies of the page's own account and store. */
export function browser(page: Window): TeamBackup | null {
  const bridge = page.LumatraAppBridge;
  if (!bridge) return null;
  const context = (): TeamBackupContext | null => {
    try {
      const present = contextOf(bridge.teamBackupScope());
      return present && { ...present, online: present.online || isConnected(bridge) };
    } catch {
      return null;
    }
  };
  const readers = readersOf(bridge, context);
  const isKept = isAndroidApp();
  const store = create({ ...readers, context, storage: isKept ? deviceStorage : noStorage });
  const timeOf = (kind: RosterKind): string => shortDayAndTime(new Date(store.savedAt(kind) ?? 0));
  return {
    ...store,
    ...(!isKept && withoutCopies(readers)),
    backup: () => backupAll(bridge, store, () => context()?.key),
    copyNote: (kind) => `这是 ${timeOf(kind)} 的备份，只能查看。`,
    matchesPerson,
    showPeople(container) {
      const people = store.cached('people');
      const card = page.VarnoEmployeeCard;
      if (!people || !card) return false;
      showSavedPeople(container, people, card, `本机备份 · ${timeOf('people')}`);
      return true;
    },
  };
}

/** The phone may go on with its copy of the products although the shop answers again. */
const isConnected = (bridge: AppBridge): boolean =>
  navigator.onLine && ['lan', 'remote', 'local'].includes(bridge.databaseConnectionMode() ?? '');

type Readers = Pick<TeamBackupOptions, 'readContext' | 'readPeople' | 'readCashiers'>;

function readersOf(bridge: AppBridge, context: () => TeamBackupContext | null): Readers {
  return {
    readContext: (signal) => {
      const path = peoplePaths.workspaces + encodeURIComponent(context()?.resource ?? '');
      return bridge.teamRosterRead<StaffWorkspaceReply>(path, signal);
    },
    readPeople: (store_id, signal) => {
      const query = new URLSearchParams({ store_id, search: '', job_key: '', status: '' });
      return bridge.teamRosterRead<TeamPeopleList>(`${peoplePaths.profiles}?${query}`, signal);
    },
    readCashiers: (signal) => bridge.api(cashierPaths.cashiers, { ...preserving, signal, transientRetry: false }),
  };
}

/** Only the phone keeps copies: a browser belongs to others, too. There everything is read as it always was. */
const withoutCopies = ({ readContext, readCashiers }: Readers): Partial<TeamBackup> => ({
  settingRequest: async (_kind, fetch) => fetch(),
  summaryRequest: async (_cashier, _period, _kind, fetch) => fetch(),
  contextRequest: async (fetch = readContext) => fetch(),
  cashiersRequest: async (fetch = readCashiers) => fetch(),
  peopleApi: (api) => api,
});

/** Everything that the cashiers' work needs without the store. What failed is named; the rest is new all the same. */
async function backupAll(
  bridge: AppBridge,
  store: TeamBackupStore,
  scopeKey: () => string | undefined,
): Promise<RosterBackupResult> {
  const key = scopeKey();
  if (!key) return { ...(await store.backup()), pending: rightsPending };
  const isCurrent = (): boolean => scopeKey() === key;
  const readSetting = <Kind extends keyof SettingReplies>(kind: Kind) =>
    store.settingRequest(kind, () => bridge.api<SettingReplies[Kind]>(settings[kind].path, preserving), {
      requireBackup: true,
    });
  const [roster, shortcuts, payment] = await Promise.allSettled([
    store.backup(),
    readSetting('shortcuts'),
    readSetting('payment'),
  ]);
  const result = roster.status === 'fulfilled' ? roster.value : { people: false, cashiers: false };
  const outdated = { ...result, complete: false, pending: rightsPending };
  if (!isCurrent()) return outdated;
  const hasSummaries = !result.cashiers || (await backupSummaries(store, isCurrent));
  if (!isCurrent()) return outdated;
  const parts: [isDone: boolean, label: string][] = [
    [result.people, '设备与人员名单'],
    [result.cashiers, '收银员名单'],
    [shortcuts.status === 'fulfilled', settings.shortcuts.label],
    [payment.status === 'fulfilled', settings.payment.label],
    [hasSummaries, '离线收银资料'],
  ];
  const pending = parts.flatMap(([isDone, label]) => (isDone ? [] : [label]));
  return {
    ...result,
    settings: shortcuts.status === 'fulfilled' && payment.status === 'fulfilled',
    complete: pending.length === 0,
    pending,
  };
}

async function backupSummaries(store: TeamBackupStore, isCurrent: () => boolean): Promise<boolean> {
  const cashiers = store.cached('cashiers');
  if (!cashiers?.supported) return true;
  try {
    await areaReady('cashiers');
    return (await window.VarnoCashierCardSummary?.backup(cashiers, isCurrent)) === true;
  } catch {
    return false;
  }
}
