/*
 * Reduces network and route reports of unknown shape to records that hold just the listed fields,
 * with checked types and cleaned texts. Both functions read through fieldsOf, so null or a plain
 * string does no harm. With few exceptions, a value that fails its check is left out, because a
 * missing field means "not known" to the explanations. The trace applies them to fresh reports and
 * again to stored records, so what they write must pass their own checks unchanged.
 */
import { cleanShort, cleanText } from './cleaning';
import type { NetworkRecord, NetworkTransport, RouteRecord } from './services';

type Fields = (name: string) => unknown;

function fieldsOf(value: unknown): Fields {
  return (name) => (typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined);
}

/**
 * Skips empty strings too, so an empty ssid falls through to wifi_name; false and 0 count as
 * present.
 */
function firstPresent(field: Fields, names: readonly string[]): unknown {
  return names.map(field).find((value) => value !== undefined && value !== null && value !== '');
}

function oneOf<T extends string>(value: unknown, words: readonly T[]): T | undefined {
  return words.find((word) => word === value);
}

/**
 * "unknown" is left out here because it is what any other word becomes; as the active transport it
 * is accepted as a word of its own.
 */
const knownTransports = ['wifi', 'cellular', 'ethernet', 'offline'] as const;
const transports: readonly NetworkTransport[] = [...knownTransports, 'unknown'];

/** Where a network report keeps the name of the Wi-Fi and the phone's address on it, in order of preference. */
const wifiNameFields = ['ssid', 'wifi_name'] as const;
/**
 * The record's own field name stands first, so a normalised record is read back from the same
 * field.
 */
const wifiAddressFields = ['wifi_ip', 'ip_address', 'ip'] as const;

const detailFields = [
  'client_public_ip',
  'computer_public_ip',
  'computer_network_name',
  'computer_adapter_name',
  'computer_name',
] as const;

/** Normalising a record again gives the same record. */
export function normaliseNetwork(report: unknown): NetworkRecord {
  const field = fieldsOf(report);
  const transport = oneOf(field('transport'), knownTransports) ?? 'unknown';
  const record: NetworkRecord = { transport };
  for (const name of ['internet_validated', 'active_internet_validated'] as const) {
    const value = field(name);
    // Only real booleans are copied; turning a missing value into false would claim that the
    // internet had been denied.
    if (typeof value === 'boolean') record[name] = value;
  }
  const active = oneOf(field('active_transport'), transports);
  if (active) record.active_transport = active;
  if (transport === 'wifi') {
    record.ssid = cleanShort(firstPresent(field, wifiNameFields));
    record.wifi_ip = cleanShort(firstPresent(field, wifiAddressFields));
  }
  // Stored as "internet" whichever name it came under, so the next pass finds it first.
  const internet = field('internet') ?? field('online');
  if (typeof internet === 'boolean') record.internet = internet;
  const isDefault = field('wifi_is_default');
  if (transport === 'wifi' && typeof isDefault === 'boolean') record.wifi_is_default = isDefault;
  for (const name of detailFields) {
    const text = cleanShort(field(name));
    if (text) record[name] = text;
  }
  return record;
}

function isIpAddress(host: string): boolean {
  if (host.startsWith('[')) return /^\[[0-9a-f:.]*:[0-9a-f:.]*\]$/i.test(host) && host.length <= 253;
  const parts = host.split('.');
  return parts.length === 4 && parts.every((part) => /^\d{1,3}$/.test(part) && Number(part) <= 255);
}

/**
 * Takes numbers and strings, and gives plain digits from 1 to 65535 or an empty text: "080"
 * becomes "80", while "0" and "70000" become empty.
 */
function portText(value: unknown): string {
  const text = String(value ?? '').trim();
  const port = /^\d{1,5}$/.test(text) ? Number(text) : 0;
  return port >= 1 && port <= 65535 ? String(port) : '';
}

/** The parts of an address whose host is a number; names of hosts are never kept. */
function numericAddress(value: unknown): { ip: string; port: string } | null {
  const match = /^(?:[a-z][a-z0-9+.-]*:\/\/)?(\[[^\]]*\]|[\d.]+)(?::(\d+))?(?:[/?#]|$)/i.exec(
    String(value ?? '').trim(),
  );
  const ip = match?.[1] ?? '';
  return isIpAddress(ip) ? { ip, port: portText(match?.[2]) } : null;
}

const modes = ['lan', 'remote', 'local', 'unavailable'] as const;
const textFields = ['label', 'reason', 'resource_name', 'database_name', 'computer_name'] as const;

/** Nothing for a route without a known mode. */
export function normaliseRoute(route: unknown): RouteRecord | undefined {
  const field = fieldsOf(route);
  const mode = oneOf(field('mode'), modes);
  if (!mode) return undefined;
  const record: RouteRecord = { mode };
  for (const name of ['host_online', 'host_connection_online'] as const) {
    const value = field(name);
    if (typeof value === 'boolean') record[name] = value;
  }
  const attempted = oneOf(field('attempted_mode'), ['lan', 'remote', 'local'] as const);
  if (attempted) record.attempted_mode = attempted;
  const resourceId = String(field('resource_id') ?? '').trim();
  // An id that does not fit is dropped, not shortened, since a shortened one could point to
  // something else. The number 7 becomes "7".
  if (/^[\w-]{1,80}$/.test(resourceId)) record.resource_id = resourceId;
  for (const name of textFields) {
    const text = cleanText(field(name), name === 'reason' ? 180 : 100);
    if (text) record[name] = text;
  }
  const ip = String(field('database_ip') ?? '').trim();
  if (isIpAddress(ip)) record.database_ip = ip;
  const port = portText(field('database_port'));
  if (port) record.database_port = port;
  // An address found in a URL replaces database_ip. The separate port stays if the URL has none.
  const address = numericAddress(firstPresent(field, ['database_url', 'base_url', 'lan_url']));
  if (address) record.database_ip = address.ip;
  if (address?.port) record.database_port = address.port;
  return record;
}
