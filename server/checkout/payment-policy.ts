import { createHash } from 'node:crypto';
import {
  fullPaymentOrder,
  knownPayments,
  type PaymentMethod,
  type PaymentPolicy,
  type RegisterPlatform,
  registerPlatforms,
  usualPaymentOrder,
} from '../../contract/checkout';
import type { Hash, Id } from '../../contract/values';
import { conflict, invalidInput } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import type { Fields } from '../requests/input';
import { readTillSetting, type Till, writeTillSetting } from './till';

/** How one kind of till is paid, as it was saved: by a release with fewer methods, or with more. */
interface PaymentChoice {
  readonly order: readonly string[];
  readonly enabled: readonly string[];
}

type PaymentChoices = Record<RegisterPlatform, PaymentChoice>;

const settingName = 'payment_policy';

const usual: PaymentChoice = { order: usualPaymentOrder, enabled: usualPaymentOrder };

const choicesOf = ({ db }: Till): PaymentChoices =>
  readTillSetting<PaymentChoices>(db, settingName) ?? { android: usual, windows: usual };

const versionOf = (choice: PaymentChoice): Hash => createHash('sha256').update(canonicalJson(choice)).digest('hex');

/** Issued for one authorization of the device; without one it is for looking at. */
export function paymentPolicy(till: Till, leaseId: Id = ''): PaymentPolicy {
  const { android, windows } = choicesOf(till);
  const enabled = { android: knownPayments(android.enabled), windows: knownPayments(windows.enabled) };
  const orders = { android: fullPaymentOrder(android.order), windows: fullPaymentOrder(windows.order) };
  return {
    resource_id: till.resourceId,
    store_id: till.storeId,
    scope: {
      account_key: till.accountId,
      resource_id: till.resourceId,
      device_id: till.deviceId,
      permission_version: till.permissionVersion,
      lease_id: leaseId,
    },
    version: null,
    can_edit: till.isManager,
    methods: orders.windows.map((code) => ({
      code,
      enabled: enabled.windows.includes(code) || enabled.android.includes(code),
    })),
    platform_ordering_supported: true,
    platform_orders: orders,
    platform_versions: { android: versionOf(android), windows: versionOf(windows) },
    platform_enabled_supported: true,
    platform_enabled: enabled,
  };
}

/** Changes the order, the choice or both on one platform; each platform has a version of its own. */
export function changePaymentPolicy(till: Till, fields: Fields): PaymentPolicy {
  const platform = fields.oneOf('platform', registerPlatforms);
  const choices = choicesOf(till);
  const present = choices[platform];
  if (fields.text('expected_version') !== versionOf(present))
    throw conflict('付款方式刚刚在其他设备修改过，请重新读取后再改。');
  const order = fields.has('order') ? knownPayments(readCodes(fields, 'order')) : fullPaymentOrder(present.order);
  const ticked = fields.has('enabled')
    ? readCodes(fields, 'enabled')
    : present.enabled.filter((code) => isIn(order, code));
  if (!ticked.every((code) => isIn(order, code))) throw invalidInput('请检查付款方式。', 'enabled');
  // What the page or this release doesn't know stays in its place, switched on or off as it was.
  const unnamed = present.order.filter((code) => !isIn(order, code));
  const whole: string[] = [...order];
  for (const code of unnamed) whole.splice(present.order.indexOf(code), 0, code);
  const enabled = [...ticked, ...present.enabled.filter((code) => unnamed.includes(code))];
  writeTillSetting(till.db, settingName, { ...choices, [platform]: { order: whole, enabled } satisfies PaymentChoice });
  return paymentPolicy(till);
}

const isIn = (methods: readonly PaymentMethod[], code: string): boolean => methods.some((method) => method === code);

function readCodes(fields: Fields, name: string): string[] {
  const codes = fields.texts(name);
  if (new Set(codes).size !== codes.length) throw invalidInput('请检查付款方式。', name);
  return codes;
}
