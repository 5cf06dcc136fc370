/*
 * Turns one connection record into a title and into pairs of label and value, without touching the
 * page or keeping any state. The title, the field lists and the network comparison first ask
 * databaseConnectionRouteMode which way the record stands for, then choose the wording and rows
 * that make sense for it. Values that may be absent pass through field or compared, which put a
 * placeholder where nothing is known. The address functions at the end work separately: they split
 * two addresses into parts, compare them, and let the record's result decide whether a difference
 * counts.
 */
import { failureSummary } from '../trace/explanation';
import type { DatabaseConnectionRecord, NetworkRecord } from '../trace/services';
import { databaseConnectionTriggerLabel, networkKind, resultLabel, routeName } from './labels';

/**
 * The label comes first and the value second; code that destructures a pair, such as the text
 * export, relies on this order.
 */
export type Field = readonly [label: string, value: string];
/** What the phone and the database's computer say of the same thing, or one value of both. */
type NetworkRow = readonly [Field] | readonly [phone: Field, database: Field];

export const fieldLabels = {
  route: '连接方式',
  networkKind: '网络类型',
  phonePublicIp: '手机公网 IP',
  wifiName: 'Wi-Fi 名称',
  phoneWifiIp: '手机 Wi-Fi 内网 IP',
  phoneIp: '手机 IP',
  computerPublicIp: '电脑公网 IP',
  publicIp: '公网 IP',
  databaseIp: '数据库 IP',
  computerNetwork: '电脑网络',
  computerName: '电脑名称',
  resourceName: '商品数据库',
  databaseName: '数据库名称',
  phoneWifi: '手机 Wi-Fi',
  phoneNetwork: '手机网络',
  adapter: '电脑网卡',
  trigger: '检测原因',
} as const;

/**
 * Stands in a plain list, where each value is read alone; the dash below is for rows that set two
 * values side by side.
 */
const missing = '未提供';
const missingBesideOther = '—';
const unknownWifi = '未读取到名称';
/** How the phone names a network whose name it may not tell. */
const hiddenWifiName = '<unknown ssid>';

/**
 * The || matters: undefined, an empty string and a string of blanks all give the placeholder,
 * where ?? would let the last two through as an empty value.
 */
const valueOr = (placeholder: string, value: string | undefined): string => value?.trim() || placeholder;
const field = (label: string, value: string | undefined): Field => [label, valueOr(missing, value)];
const compared = (label: string, value: string | undefined): Field => [label, valueOr(missingBesideOther, value)];

/** The way that was taken, or tried when the check failed; empty when there was none. */
export function databaseConnectionRouteMode({
  result,
  route,
}: DatabaseConnectionRecord): '' | 'lan' | 'remote' | 'local' {
  // The attempted way counts only for a failed check. With mode "unavailable" and attempted_mode
  // "lan", a failed record answers "lan", while a cancelled one answers an empty string.
  const mode = route.mode === 'unavailable' && result === 'failed' ? route.attempted_mode : route.mode;
  // Narrows whatever is left, "unavailable" and undefined included, to an empty string, so callers
  // can test the answer for truth.
  return mode === 'lan' || mode === 'remote' || mode === 'local' ? mode : '';
}

export function databaseConnectionRecordTitle(record: DatabaseConnectionRecord): string {
  const summary = failureSummary(record);
  // A known failure reason goes before everything else, so the plain 失败 title further down is
  // reached only when failureSummary gives nothing.
  if (summary) return `连接失败：${summary.reason}`;
  const mode = databaseConnectionRouteMode(record);
  if (!mode) return `${resultLabel(record.result)} · 未选定连接方式`;
  const name = routeName(mode);
  if (record.result === 'success') {
    // May end up false, undefined or a word; the template below tests it for truth, so only a word
    // adds the suffix. A LAN success therefore never names the network.
    const network =
      mode === 'remote' && record.network.transport !== 'offline' && networkKind(record.network.transport);
    return `${name}成功${network ? ` · ${network}` : ''}`;
  }
  if (record.result === 'failed') return `${name}失败`;
  // Any result other than success, failed or cancelled is worded as still going on.
  return record.result === 'cancelled' ? `${name}已取消` : `${name}中`;
}

export function databaseConnectionPhoneWifiName(network: NetworkRecord & { wifi_name?: string }): string {
  // The order matters: the quotes are matched at the very ends, so control characters and outer
  // blanks must go first, and blanks inside the quotes can only go afterwards. For example, '
  // "Shop " ' becomes '"Shop "', then 'Shop ', then 'Shop'.
  const name = (network.ssid || network.wifi_name || '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .trim()
    .replace(/^"(.*)"$/, '$1')
    .trim();
  // The quotes are gone by now and case is ignored, so the placeholder name is recognised quoted
  // or not.
  return !name || name.toLowerCase() === hiddenWifiName ? unknownWifi : name;
}

export function databaseConnectionRecordFields(record: DatabaseConnectionRecord): Field[] {
  const { network, route } = record;
  const mode = databaseConnectionRouteMode(record);
  const isRemote = mode === 'remote';
  const isOnWifi = network.transport === 'wifi';
  // The order here is the order shown. A row that doesn't suit the way is false and drops out,
  // while a suitable row without a value stays with its placeholder. LAN on Wi-Fi gives 8 rows,
  // remote on mobile data 9, and remote on Wi-Fi all 11.
  const rows: (Field | false)[] = [
    [fieldLabels.route, routeName(mode)],
    isRemote && field(fieldLabels.networkKind, networkKind(network.active_transport) ?? '未识别'),
    isRemote && field(fieldLabels.phonePublicIp, network.client_public_ip),
    isOnWifi && (isRemote || mode === 'lan') && [fieldLabels.wifiName, databaseConnectionPhoneWifiName(network)],
    (mode === 'lan' || (isRemote && isOnWifi)) && field(fieldLabels.phoneWifiIp, network.wifi_ip),
    isRemote && field(fieldLabels.computerPublicIp, network.computer_public_ip),
    field(fieldLabels.databaseIp, route.database_ip),
    field(fieldLabels.computerNetwork, network.computer_network_name),
    field(fieldLabels.computerName, route.computer_name || network.computer_name),
    field(fieldLabels.resourceName, route.resource_name),
    field(fieldLabels.databaseName, route.database_name),
  ];
  return rows.filter((row) => row !== false);
}

/** The few that a phone's card has room for. */
export function databaseConnectionRecordCompactFields(record: DatabaseConnectionRecord): Field[] {
  const { network, route } = record;
  const mode = databaseConnectionRouteMode(record);
  const phoneIp = field(fieldLabels.phoneIp, network.wifi_ip);
  // These two close the list in both cases, so the compact form has four rows whatever the record
  // holds.
  const computer = [
    field(fieldLabels.computerNetwork, network.computer_network_name),
    field(fieldLabels.databaseIp, route.database_ip),
  ];
  if ((mode === 'lan' || mode === 'remote') && network.transport === 'wifi') {
    return [[fieldLabels.wifiName, databaseConnectionPhoneWifiName(network)], phoneIp, ...computer];
  }
  const kind = field(fieldLabels.networkKind, networkKind(network.active_transport) ?? '未识别');
  // Reached without Wi-Fi, or when no LAN or remote way is known. A LAN record still shows the
  // phone's address here; the others show the kind of network instead.
  return [[fieldLabels.route, routeName(mode)], mode === 'lan' ? phoneIp : kind, ...computer];
}

export function databaseConnectionRecordDiagnosticFields({ network, trigger }: DatabaseConnectionRecord): Field[] {
  // The trigger goes in without field, so its text is whatever databaseConnectionTriggerLabel
  // answers.
  return [
    field(fieldLabels.adapter, network.computer_adapter_name),
    [fieldLabels.trigger, databaseConnectionTriggerLabel(trigger)],
  ];
}

/** The phone's network beside the database's; none where they have nothing in common. */
export function databaseConnectionRecordNetworkRows(record: DatabaseConnectionRecord): NetworkRow[] {
  const { network, route } = record;
  const mode = databaseConnectionRouteMode(record);
  const isOnWifi = network.transport === 'wifi';
  // Leaves out local records, those without a way, and remote ones off Wi-Fi.
  if (mode !== 'lan' && !(mode === 'remote' && isOnWifi)) return [];
  const phone: Field = isOnWifi
    ? [fieldLabels.phoneWifi, databaseConnectionPhoneWifiName(network)]
    : compared(fieldLabels.phoneNetwork, networkKind(network.transport));
  const { client_public_ip: ofPhone, computer_public_ip: ofComputer } = network;
  // Both addresses must be known to count as different. On LAN, equal ones share the general
  // label, and a single known one is shown under it too; when they differ, the one cell holds the
  // phone's address under the phone's own label.
  const isDifferent = Boolean(ofPhone && ofComputer && ofPhone !== ofComputer);
  return [
    [phone, compared(fieldLabels.computerNetwork, network.computer_network_name)],
    mode === 'lan'
      ? [compared(isDifferent ? fieldLabels.phonePublicIp : fieldLabels.publicIp, ofPhone || ofComputer)]
      : [compared(fieldLabels.phonePublicIp, ofPhone), compared(fieldLabels.computerPublicIp, ofComputer)],
    [compared(fieldLabels.phoneIp, network.wifi_ip), compared(fieldLabels.databaseIp, route.database_ip)],
  ];
}

/** The four parts of an IPv4 address, as they are written. */
export function addressParts(address: string | undefined): string[] | null {
  // An absent address becomes an empty string, which splits into one part and so gives null.
  const parts = (address ?? '').trim().split('.');
  // The pattern is needed beside the range check because Number('') is 0 and would let an empty
  // part pass. A part of 256 is refused; "007" is accepted and returned as written.
  return parts.length === 4 && parts.every((part) => /^\d{1,3}$/.test(part) && Number(part) <= 255) ? parts : null;
}

/** Which of the first three parts tell the phone's network from the database's. */
export function differingParts({ network, route }: DatabaseConnectionRecord): boolean[] {
  const phone = addressParts(network.wifi_ip);
  const database = addressParts(route.database_ip);
  // An address whose parts are all zero names no device, so it is treated like an unknown one.
  const isAddress = (parts: string[] | null) => parts?.some((part) => Number(part) !== 0) ?? false;
  // An empty list means that nothing can be compared, which is not the same as three times false.
  if (!phone || !database || !isAddress(phone) || !isAddress(database)) return [];
  // Compares numbers, so "010" equals "10", and leaves out the fourth part. Parts 192, 168, 1
  // against 192, 168, 3 give false, false, true.
  return phone.slice(0, 3).map((part, index) => Number(part) !== Number(database[index]));
}

/** The phone is on another network than the database's computer, and that may be why they don't meet. */
export function databaseConnectionNetworkSegmentMismatch(record: DatabaseConnectionRecord): boolean {
  const { result, network } = record;
  // A cancelled or running check proves nothing about the networks, and wifi_ip is compared only
  // while the phone is on Wi-Fi.
  if ((result !== 'success' && result !== 'failed') || network.transport !== 'wifi') return false;
  // A LAN success shows that the two do meet, however their addresses look. A remote success goes
  // on to the comparison.
  if (result === 'success' && databaseConnectionRouteMode(record) === 'lan') return false;
  return differingParts(record).includes(true);
}
