/*
 * Reads a payment policy for one kind of till: the order of the methods and the ones in use. A
 * policy may hold separate lists per platform or one common list, and its two `supported` flags
 * decide which is read. Before separate lists are used, the whole policy is checked, and a broken
 * one throws rather than falling back to the common list.
 */
import {
  fullPaymentOrder,
  knownPayments,
  type PaymentMethod,
  type PaymentPolicy,
  type RegisterPlatform,
  registerPlatforms,
  usualPaymentOrder,
} from '../../../contract/checkout';
import { isRecord } from '../../core/json-record';

/** In which order the shop's ways to pay are offered on this kind of till, and which of them it takes. */

/** The shop's release may have other methods than this page: they don't make its list a wrong one. */
export const areDistinctCodes = (codes: unknown): codes is string[] =>
  Array.isArray(codes) && codes.every((code) => typeof code === 'string') && new Set(codes).size === codes.length;

/** Of codes or of records with a `code`; the usual order where the list is none. */
export function paymentOrder(list: unknown): PaymentMethod[] {
  // One item that is no string, or a code given twice, spoils the list as a whole: the usual order
  // is returned, not a partly repaired one.
  const codes = Array.isArray(list) ? list.map((item) => (isRecord(item) ? item.code : item)) : [];
  return areDistinctCodes(codes) ? fullPaymentOrder(codes) : [...usualPaymentOrder];
}

export function thisPlatform(): RegisterPlatform {
  const { classList } = document.documentElement;
  // The shell's class goes before the browser's name; without either shell, an iPhone or iPad
  // counts as android.
  if (classList.contains('android-native-shell')) return 'android';
  if (classList.contains('windows-native-shell')) return 'windows';
  return /Android|iPhone|iPad/i.test(navigator.userAgent) ? 'android' : 'windows';
}

export const gridColumns = (platform: string = thisPlatform()): number => (platform === 'android' ? 2 : 3);

export function isValidPlatformPolicy(policy: unknown): boolean {
  if (!isRecord(policy) || policy.platform_ordering_supported !== true) return false;
  const { methods, platform_orders: orders, platform_versions: versions, platform_enabled: enabled } = policy;
  // Every platform must be complete, not just the one asked for. Twelve methods with a single code
  // in the windows order make the policy invalid for android too.
  return registerPlatforms.every((platform) => {
    const order = memberOf(orders, platform);
    return (
      areDistinctCodes(order) &&
      order.length === (Array.isArray(methods) ? methods.length : 0) &&
      /^[0-9a-f]{64}$/.test(String(memberOf(versions, platform))) &&
      (policy.platform_enabled_supported !== true || areDistinctCodes(memberOf(enabled, platform)))
    );
  });
}

const memberOf = (record: unknown, name: string): unknown => (isRecord(record) ? record[name] : undefined);

export function enabledMethods(policy: PaymentPolicy, platform = thisPlatform()): PaymentMethod[] {
  assertPlatform(policy, platform, policy.platform_enabled_supported);
  // Codes this page doesn't know are left out, and an empty list stays empty: such a till takes
  // nothing.
  if (policy.platform_enabled_supported === true) return knownPayments(policy.platform_enabled[platform]);
  return knownPayments((policy.methods ?? []).filter(({ enabled }) => enabled === true).map(({ code }) => code));
}

export function methodOrder(policy: PaymentPolicy, platform = thisPlatform()): PaymentMethod[] {
  assertPlatform(policy, platform, policy.platform_ordering_supported);
  return policy.platform_ordering_supported === true
    ? fullPaymentOrder(policy.platform_orders[platform])
    : paymentOrder(policy.methods);
}

/**
 * An unknown platform is refused in either case, but the lists are checked just when the flag at
 * hand is set.
 */
function assertPlatform(policy: PaymentPolicy, platform: RegisterPlatform, isOwnPolicy: boolean): void {
  if (!registerPlatforms.includes(platform)) throw new Error(`没有“${platform}”这种收银机的付款设置`);
  if (isOwnPolicy === true && !isValidPlatformPolicy(policy)) throw new Error('这种收银机的付款设置不完整，请重新读取');
}
