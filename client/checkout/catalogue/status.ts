/*
 * Asks whether the shop's database answers and shows the state of the product catalogue in the
 * status chip. The answer goes into the shared checkout state, from which the chip is drawn
 * together with the catalogue's size and backup time. Drawing asks nothing itself, so a catalogue
 * refresh can repeat it at no cost.
 */
import { checkoutPaths, type LiveDatabaseStatus } from '../../../contract/checkout';
import { checkoutApi } from '../session/request';
import { checkoutScopeToken } from '../session/scope';
import { formatCheckoutTime, setDataStatusChip } from '../session/shown';
import { checkout } from '../state';

/** Sales always use the products on this device; whether the shop's database answers tells only if they stay current. */

export const shouldTryLiveDatabase = (): boolean => navigator.onLine !== false;

export const statusIndicatesLiveDatabase = (status: Partial<LiveDatabaseStatus> | null): boolean =>
  status?.connection_online === true || status?.database_online === true;

export async function checkLiveDatabase(): Promise<boolean> {
  // Taken before the wait: if the scope changes meanwhile, the answer belongs to the old one and
  // must not touch the state.
  const token = checkoutScopeToken();
  const isLive = shouldTryLiveDatabase() && (await askDatabase());
  if (token !== checkoutScopeToken()) return false;
  checkout.liveAvailable = isLive;
  renderCatalogStatus();
  return isLive;
}

const askDatabase = (): Promise<boolean> =>
  checkoutApi<LiveDatabaseStatus>(checkoutPaths.liveStatus, { preserveDatabaseSessionOnForbidden: true }).then(
    statusIndicatesLiveDatabase,
    () => false,
  );

const inUse = '当前：本机商品缓存';

export function renderCatalogStatus(): void {
  const { catalog, liveAvailable } = checkout;
  const time = formatCheckoutTime(catalog?.backed_up_at || catalog?.cached_at);
  // No catalogue and one with zero products look alike, whatever the database says.
  if (!catalog?.product_count) setDataStatusChip('unavailable', '还没有商品资料', '尚无商品备份');
  else if (liveAvailable) setDataStatusChip('live', inUse, `门店数据库在线 · 备份时间：${time}`);
  else if (liveAvailable === null) setDataStatusChip('checking', inUse, `正在后台检查同步 · 备份时间：${time}`);
  else setDataStatusChip('backup', inUse, `离线可收银 · 备份时间：${time}`);
}
