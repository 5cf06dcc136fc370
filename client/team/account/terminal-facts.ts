/*
 * Turns a device's one-line description into model, system and version, and filters its address
 * down to a public one. The description is split at each middle dot, and the parts are tried
 * against patterns before the separate fields of the record are used.
 */
import type { AccountTerminal } from '../../../contract/team';

/** What a device has said of itself, taken apart again. */
interface TerminalFacts {
  /** Empty when it doesn't say. */
  readonly model: string;
  readonly system: string;
  /** Empty when it doesn't say. */
  readonly version: string;
}

const unknown = '未知';
const modelPart = /^设备型号[：:]\s*/;
const systemPart = /(?:Android|iOS|iPadOS|Windows(?: NT)?|macOS|Linux)\s+[\d.]+/i;
/**
 * The v stays outside the group, so "柏砚 Windows v3.4.0-b2" yields 3.4.0-b2.
 */
const clientPart = /柏砚\s*(?:Android|Windows|iOS)?\s+v?(\d[\w.+-]*)/i;
const bareVersion = /^v?\d+(?:\.\d+){1,3}$/i;

export function terminalFacts(terminal: AccountTerminal): TerminalFacts {
  const parts = terminal.device_info.split('·').map((part) => part.trim());
  const model = parts.find((part) => modelPart.test(part))?.replace(modelPart, '');
  // Gives the wanted group from the first part that matches, or undefined, which lets the
  // fallbacks below take over.
  const first = (pattern: RegExp, group = 0): string | undefined =>
    parts.map((part) => pattern.exec(part)?.[group]).find(Boolean);
  return {
    model: model || terminal.device_model,
    system: first(systemPart) || terminal.operating_system || unknown,
    version: first(clientPart, 1) ?? (terminal.client_name === '柏砚' ? first(bareVersion) : undefined) ?? '',
  };
}

/** Ranges that mean nothing outside the network in which they are used. */
const privateRanges: readonly (readonly [first: string, prefix: number])[] = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 16],
  ['192.88.99.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['198.51.100.0', 24],
  ['203.0.113.0', 24],
  ['224.0.0.0', 3],
];

const numberOf = (address: string): number =>
  address.split('.').reduce((number, group) => number * 256 + Number(group), 0);

/** The address when it is one of the internet, else nothing. */
export function accountTerminalPublicIp(text: string): string {
  const address = text.trim().replace(/^::ffff:/i, '');
  if (/^\d{1,3}(\.\d{1,3}){3}$/.test(address)) {
    if (address.split('.').some((group) => Number(group) > 255)) return '';
    const isPrivate = privateRanges.some(([first, prefix]) => {
      const size = 2 ** (32 - prefix);
      return Math.floor(numberOf(address) / size) === numberOf(first) / size;
    });
    return isPrivate ? '' : address;
  }
  const isPublic = /^[23][\da-f]{3}:[\da-f:]*$/i.test(address) && !/^2001:db8:/i.test(address);
  return isPublic ? address : '';
}
