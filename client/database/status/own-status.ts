/*
 * Turns what is known of a database into the view the status panel draws: a class, a title, an
 * alert text and whether the host is lost. Each function returns a complete view and changes
 * nothing; which one applies is decided in `ownDatabaseView`. An empty alert text means that no
 * alert is shown.
 */
import type { DatabaseHost, DatabaseResource, PosSyncStatus } from '../../../contract/database';
import { preciseTime } from '../../ui/dates/time-format';
import { count } from '../../ui/numbers/amounts';
import type { OwnDatabaseView } from '../services';

/** How the store's own database is described, case by case. */

export function viewOfMessage(message: string, alertText = message): OwnDatabaseView {
  return { connectionClass: 'offline', title: message, alertText, hostOffline: false };
}

export function viewOfLegacyConnection({ connection_online: isOnline }: PosSyncStatus): OwnDatabaseView {
  const title = '这台电脑上的收银软件数据库';
  const alertText = isOnline === false ? '收银软件数据库没有连接，请在这台电脑上启动收银软件。' : '';
  const connectionClass = isOnline === undefined || isOnline === null ? 'checking' : isOnline ? 'online' : 'offline';
  return { connectionClass, title, alertText, hostOffline: false };
}

export function isHostHealthy(host: DatabaseHost | null | undefined): boolean {
  // The flag must be exactly true, so a database that hasn't been checked yet doesn't count as
  // healthy.
  return Boolean(host?.online) && host?.connection_online === true;
}

export function viewOfOwnHost(host: DatabaseHost): OwnDatabaseView {
  const computer = host.computer_name || '数据库电脑';
  const database = host.database_name || '商品数据库';
  if (isHostHealthy(host)) {
    const products = count(Number(host.product_count ?? 0));
    return {
      connectionClass: 'online',
      title: `${computer} · ${database} · ${products} 种商品`,
      alertText: '',
      hostOffline: false,
    };
  }
  // Comes before the database check, so a computer that is switched off is reported as such even
  // when `connection_online` is false as well.
  if (!host.online) {
    const checkedAt = preciseTime(host.checked_at, '未知');
    return {
      connectionClass: 'offline',
      title: host.error || `${computer}不在线`,
      alertText: host.replaced || `本店数据库电脑不在线（最后检查：${checkedAt}）。请确认电脑已开机、联网并打开柏砚。`,
      hostOffline: true,
    };
  }
  if (host.connection_online === false) {
    return {
      connectionClass: 'offline',
      title: host.error || `${computer}没有连接${database}`,
      alertText: '数据库电脑在线，但商品数据库没有连接。请在那台电脑上打开柏砚检查。',
      hostOffline: true,
    };
  }
  // Left over is a computer that is online and whose database has neither been confirmed nor
  // denied.
  return { connectionClass: 'checking', title: `${computer}正在检查${database}`, alertText: '', hostOffline: false };
}

/** Host and port of an address, whatever form it has. */
export function hostPart(address: unknown): string {
  const text = String(address ?? '').trim();
  if (!text) return '';
  // `caja:3001` parses as a URL with the scheme `caja:` and an empty host, so the whole text is
  // returned instead. An address that doesn't parse loses its scheme and everything from the first
  // slash.
  if (URL.canParse(text)) return new URL(text).host || text;
  return text.replace(/^https?:\/\//i, '').split('/')[0] ?? '';
}

export function viewOfAuthorizedDatabase(database: DatabaseResource, surfaceAddress = ''): OwnDatabaseView {
  // A shared database that isn't confirmed stays at `checking`, without an alert: this view never
  // says `offline`.
  const isOnline = Boolean(database.online) && database.connection_online === true;
  const name = database.name || database.shop_name || '已授权的商品数据库';
  // The first address that isn't empty wins, with the one from the device's surface as the last
  // resort.
  const address = hostPart(database.lan_url || database.lan_urls?.[0] || surfaceAddress);
  return {
    connectionClass: isOnline ? 'online' : 'checking',
    title: [name, database.computer_name || '数据库电脑', address || '地址未知'].join(' · '),
    alertText: '',
    hostOffline: false,
  };
}
