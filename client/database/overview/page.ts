/*
 * Turns the dashboard, the list of databases and the state of the connection into the texts and
 * the mark of the overview. A full render first settles which database is meant, then derives a
 * single standing from it, and that standing picks wording and mark together so that they can't
 * contradict each other. Two smaller functions write to some of the same elements when there is no
 * dashboard to show, and a later full render replaces their texts. Nothing is remembered here:
 * connection, session and access are read from the shared state during each render.
 */
import type { DatabaseResource } from '../../../contract/database';
import { $, setOptionalTextContent } from '../../core/dom';
import { isFromDeviceCopy } from '../../core/rights/capabilities';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { preciseTime } from '../../ui/dates/time-format';
import { noShop } from '../../ui/look/no-shop';
import { count } from '../../ui/numbers/amounts';
import { databaseHealth, type Health, type OverviewData, opportunityCount, productCount } from '../chosen/facts';
import { explainNoDatabase } from '../chosen/no-database';
import { databaseAccessStatusLabel } from '../chosen/rights';
import { surfaceOf } from '../status/surface-status';

/**
 * `offline` and `cutOff` share a mark but not their advice: the first sends the reader to the
 * shop's computer, the second says that the server can't be reached.
 */
type Standing = 'none' | 'online' | 'offline' | 'unknown' | 'cutOff';

/** The name stands where no shop has told its own. */
const texts: Record<Standing, { name: string; state: string; badge: string; title: string; detail: string }> = {
  none: {
    name: noShop.title,
    state: '未绑定',
    badge: '还没有数据库',
    title: noShop.title,
    detail: noShop.explanation,
  },
  online: {
    name: '商品数据库',
    state: '在线',
    badge: '数据库在线',
    title: '商品数据库在线',
    detail: '在店里直接连接，离店时自动改用互联网。',
  },
  offline: {
    name: '商品数据库',
    state: '离线',
    badge: '数据库离线',
    title: '商品数据库没有连接',
    detail: '请确认门店主机已经开机并联网，再点右上角的连接状态重试。',
  },
  unknown: {
    name: '正在读取当前数据库…',
    state: '检查中',
    badge: '正在检查数据库',
    title: '正在连接商品数据库',
    detail: '系统会自动选择局域网或远程安全通道。',
  },
  cutOff: {
    name: '商品数据库',
    state: '离线',
    badge: '没有连接',
    title: '连不上柏砚服务器',
    detail: '恢复后会自动重新连接，不用刷新页面。',
  },
};

/**
 * The values must be among the three classes that `showMark` removes, or an old mark would stay
 * beside the new one.
 */
const marks = {
  none: 'offline',
  online: 'online',
  offline: 'offline',
  unknown: 'checking',
  cutOff: 'offline',
} as const;

/**
 * `standingOf` reads the result in three ways: null is not known yet, otherwise it is online or
 * offline.
 */
function overviewDatabaseHealth(data: OverviewData, database: DatabaseResource | null): Health {
  return databaseHealth({
    host: data.own_database_host,
    posSync: data.pos_sync,
    database,
    connection: state.databaseConnection,
    session: state.databaseAccessSession,
    access: state.databaseAccess,
    now: Date.now(),
  });
}

export function renderDesktopOverview(dashboard: OverviewData): void {
  // The local connection takes precedence over the dashboard's. It goes into a copy, so the
  // caller's dashboard keeps its own `pos_sync` while the functions below all see the replaced
  // one.
  const data = { ...dashboard, pos_sync: services.localLegacyConnection() ?? dashboard.pos_sync };
  const database = presentDatabase(data);
  // The account's own computer has nothing to do with a shop that belongs to somebody else.
  const status = database?.is_owner === false ? null : (data.pos_sync ?? data.own_database_host);
  // A `pos_sync` that is present but not configured doesn't count as a database.
  const exists = Boolean(data.pos_sync?.configured || data.own_database_host || database);
  const standing = standingOf(data, exists, overviewDatabaseHealth(data, database));
  const text = standing === 'none' ? textWithoutDatabase() : texts[standing];

  setOptionalTextContent('overviewStoreName', storeName(data, database) || text.name);
  setOptionalTextContent('overviewProductCount', count(productCount(data, database)));
  // Only a missing count falls through: a `category_count` of 0 is shown as 0, even if the
  // dashboard lists five categories.
  setOptionalTextContent('overviewCategoryCount', count(database?.category_count ?? data.categories?.length ?? 0));
  // Until the answer for a shop that was just chosen is there, the former one's are at hand.
  const isOfShop = !database || !data.resource_id || data.resource_id === String(database.id);
  // With a dashboard for '7' and database 8 at hand, a dash appears, since a number would pass for
  // that of 8. A dashboard that names no shop keeps its count.
  setOptionalTextContent('overviewOpportunityCount', isOfShop ? count(opportunityCount(data)) : '—');
  setOptionalTextContent('overviewDatabaseState', text.state);
  $('#overviewDatabaseState')?.setAttribute('title', text.state);
  setOptionalTextContent('overviewLastSync', lastUpdate(data, status));
  setOptionalTextContent('overviewDatabaseBadge', text.badge);
  setOptionalTextContent('overviewConnectionMethod', connectionMethod(data));
  setOptionalTextContent('overviewConnectionTitle', text.title);
  // The host's own error is used only when `status` is set, which it never is for somebody else's
  // shop. After that comes what the database says of its replacement, and last the general advice.
  const reason = standing === 'offline' && ((status && reasonOf(data)) || database?.replaced);
  setOptionalTextContent('overviewConnectionDetail', reason || text.detail);
  // This compares identity, not content: `textWithoutDatabase` must return `texts.none` itself, as
  // a copy of it would keep this element hidden.
  $('#overviewFirstDatabase')?.classList.toggle('hidden', text !== texts.none);

  showMark(marks[standing]);
}

/** A computer that can be reached knows itself what has become of its database. */
const reasonOf = ({ own_database_host: host }: OverviewData): string => (host?.online && host.error) || '';

/** Nobody has told yet whose shop it is. */
export function showOverviewSilence(): void {
  // Only title and detail change; the name, the counts and the mark stay as they were.
  setOptionalTextContent('overviewConnectionTitle', '柏砚服务器还没有回答');
  setOptionalTextContent('overviewConnectionDetail', '一有回答就会自动继续，不用刷新页面。');
}

/** Without a reason the server can't be reached, and the page starts by itself once it can. */
export function showOverviewFailure(reason: string): void {
  setOptionalTextContent('overviewStoreName', '资料没有读取成功');
  setOptionalTextContent('overviewDatabaseState', '未连接');
  setOptionalTextContent('overviewDatabaseBadge', '没有连接');
  setOptionalTextContent('overviewLastSync', '暂无更新记录');
  setOptionalTextContent('overviewConnectionMethod', '没有连接');
  // An empty reason selects the `cutOff` texts, which promise that the page reconnects by itself.
  // A given reason becomes the detail, under a title that asks for a reload.
  setOptionalTextContent('overviewConnectionTitle', reason ? '请检查网络后刷新页面' : texts.cutOff.title);
  setOptionalTextContent('overviewConnectionDetail', reason || texts.cutOff.detail);
  showMark('offline');
}

/** An employee whom the owner hasn't let in, or has shut out, needs no database of his own. */
function textWithoutDatabase(): (typeof texts)[Standing] {
  // The list may not have been loaded yet, so `resources` can be undefined here. Without a shop to
  // explain, the general text applies.
  const { shop, label, reason } = explainNoDatabase(state.databaseAccess?.resources);
  if (!shop) return texts.none;
  const standing = databaseAccessStatusLabel(shop.access_status);
  return { name: shop.shop_name || shop.name, state: standing, badge: '没有连接', title: label, detail: reason };
}

/**
 * All three classes go before one is added, so repeated renders don't pile them up.
 */
function showMark(mark: 'checking' | 'online' | 'offline'): void {
  for (const element of [$('#overviewDatabaseBadge'), $('#overviewConnectionDot')]) {
    element?.classList.remove('checking', 'online', 'offline');
    element?.classList.add(mark);
  }
  $('#overview')?.setAttribute('data-connection', mark);
}

/**
 * The database that comes with the user wins over the list. Otherwise the connected one is looked
 * up, with ids compared as text so that 7 matches '7'; null means that neither is known.
 */
function presentDatabase({ current_user }: OverviewData): DatabaseResource | null {
  const connected = String(state.databaseConnection?.resource_id ?? '');
  return (
    current_user?.authorized_lan_database ??
    state.databaseAccess?.resources.find(({ id }) => String(id) === connected) ??
    null
  );
}

/**
 * The first case that fits wins, so the order matters. A lost connection on an offline page is
 * `cutOff` even if the user comes from the device's copy, which would otherwise give `unknown`.
 * With no database and a lost connection, the result is `none` once the access list is there, and
 * `offline` before that.
 */
function standingOf({ current_user }: OverviewData, exists: boolean, health: Health): Standing {
  const isLost = state.databaseConnection?.mode === 'unavailable';
  if (isLost && window.LumatraOffline?.isOffline) return 'cutOff';
  if (isFromDeviceCopy(current_user)) return 'unknown';
  // Whoever works with somebody else's database has none in the overview: only the list of databases tells.
  if (!exists) return state.databaseAccess ? 'none' : isLost ? 'offline' : 'unknown';
  if (health === null) return 'unknown';
  return health ? 'online' : 'offline';
}

function storeName({ summary }: OverviewData, database: DatabaseResource | null): string {
  // `||` passes over empty names as well as missing ones; the caller replaces an empty result with
  // the standing's own name.
  return database?.shop_name || database?.name || summary?.database?.name || summary?.legacy_database?.name || '';
}

function lastUpdate(
  { summary }: OverviewData,
  status: { last_completed_at?: string | null; completed_at?: string | null } | null | undefined,
): string {
  // The computer's own times come before those of the summary. For somebody else's shop `status`
  // is null, so only the summary can supply one.
  const time =
    status?.last_completed_at ??
    status?.completed_at ??
    summary?.legacy_database?.last_sync_at ??
    summary?.database?.last_sync_at;
  return time ? `最近更新 ${preciseTime(time)}` : '暂无更新记录';
}

/** How this device reaches the database right now, not how it could. */
function connectionMethod({ current_user }: OverviewData): string {
  // On the host itself the mode isn't consulted.
  if (surfaceOf(current_user?.client_surface) === 'host') return '在这台电脑上';
  const mode = state.databaseConnection?.mode;
  if (mode === 'lan') return '局域网直连';
  if (mode === 'remote') return '通过互联网连接';
  // A mode other than these two, such as 'unavailable', means no connection; no mode at all means
  // that none has been determined yet.
  return mode ? '没有连接' : '正在识别连接方式';
}
