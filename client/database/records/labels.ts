/*
 * Turns the stored words, durations and times of connection records into text for people. The
 * label functions share `lookUp`, which gives undefined for a word that its table lacks; most of
 * them then put a general text in its place. Values are taken as `unknown`, and unusable ones get
 * a fixed text instead of an error.
 */
import { deviceTime } from '../../ui/dates/values';

/** The words in which the connection records speak. */

const triggers = {
  'app-start': '打开柏砚',
  unclassified: '常规检查',
  'settings-system': '打开数据库设置',
  'settings-navigation': '切换设置页面',
  'settings-catalog': '打开商品设置',
  'account-open': '打开账号页面',
  'inquiry-search': '查询商品',
  'checkout-open': '打开收银',
  'manual-diagnostic': '手动检测',
  'manual-retry': '手动重新连接',
  'visibility-resume': '回到柏砚',
  'read-authorization-resume': '恢复读取商品',
  'database-realtime': '数据库状态有变化',
  'pos-node-health': '数据库电脑状态有变化',
  'network-change': '网络有变化',
  online: '网络已恢复',
  offline: '网络已断开',
  change: '网络有变化',
  'resource-selected': '切换商品数据库',
  'staff-initialization': '打开店内人员',
  'access-revoked': '访问权限已收回',
  'staff-updated': '店内人员权限有变化',
  'host-unpaired': '数据库电脑已解除绑定',
  'authorization-claimed': '使用授权码',
  'database-unpaired': '已离开商品数据库',
  'grant-updated': '设备权限有变化',
};
/**
 * A mode without an entry here, such as `unavailable`, gets the fallback of `routeName`.
 */
const routes = { lan: '局域网连接', remote: '远程连接', local: '本机连接' };
const results = { success: '连接成功', failed: '连接失败', cancelled: '连接已取消', pending: '正在连接' };
const networks = { wifi: 'Wi-Fi', cellular: '移动数据', ethernet: '有线网络', offline: '没有联网' };

/** Words come from the device's storage too, so any text may ask. */
function lookUp(labels: Record<string, string>, word: unknown): string | undefined {
  // `Object.hasOwn` keeps inherited names out: `constructor` would otherwise give a function from
  // the prototype instead of a label.
  return typeof word === 'string' && Object.hasOwn(labels, word) ? labels[word] : undefined;
}

export const databaseConnectionTriggerLabel = (word: unknown): string => lookUp(triggers, word) ?? '自动检查';
export const routeName = (mode: unknown): string => lookUp(routes, mode) ?? '未选定连接方式';
export const resultLabel = (result: unknown): string => lookUp(results, result) ?? '结果未知';
/**
 * Has no general text, so a caller can tell an unknown network and leave it out.
 */
export const networkKind = (transport: unknown): string | undefined => lookUp(networks, transport);

export function durationText(milliseconds: unknown): string {
  // `NaN > 0` is false, so NaN counts as 0 just like negative numbers and other types. 1234
  // becomes 1.23 seconds.
  const known = typeof milliseconds === 'number' && milliseconds > 0 ? milliseconds : 0;
  return `${(known / 1000).toFixed(2)} 秒`;
}

export function databaseConnectionRecordTime(time: unknown): string {
  // Empty and non-string values are turned into NaN on purpose: `new Date(null)` would be a valid
  // date in 1970.
  const date = new Date(typeof time === 'string' && time ? time : Number.NaN);
  if (Number.isNaN(date.getTime())) return '—';
  return deviceTime(date).replace('T', ' ');
}
