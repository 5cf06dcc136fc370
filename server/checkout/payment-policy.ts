import { createHash } from 'node:crypto';
import {
  type PaymentMethod,
  type PaymentPolicy,
  paymentMethods,
  type RegisterPlatform,
  registerPlatforms,
  usualPaymentOrder,
} from '../../contract/checkout';
import type { Hash, Id } from '../../contract/values';
import { conflict, invalidInput } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import type { Fields } from '../requests/input';
import { readTillSetting, type Till, writeTillSetting } from './till';

/** How one kind of till is paid. */
interface PaymentChoice {
  /** All twelve. */
  order: PaymentMethod[];
  enabled: PaymentMethod[];
}

type PaymentChoices = Record<RegisterPlatform, PaymentChoice>;

const settingName = 'payment_policy';

const usual: PaymentChoice = { order: [...usualPaymentOrder], enabled: [...usualPaymentOrder] };

const choicesOf = ({ db }: Till): PaymentChoices =>
  readTillSetting<PaymentChoices>(db, settingName) ?? { android: usual, windows: usual };

const versionOf = (choice: PaymentChoice): Hash => createHash('sha256').update(canonicalJson(choice)).digest('hex');

/** Issued for one authorization of the device; without one it is for looking at. */
export function paymentPolicy(till: Till, leaseId: Id = ''): PaymentPolicy {
  const { android, windows } = choicesOf(till);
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
    methods: windows.order.map((code) => ({
      code,
      enabled: windows.enabled.includes(code) || android.enabled.includes(code),
    })),
    platform_ordering_supported: true,
    platform_orders: { android: android.order, windows: windows.order },
    platform_versions: { android: versionOf(android), windows: versionOf(windows) },
    platform_enabled_supported: true,
    platform_enabled: { android: android.enabled, windows: windows.enabled },
  };
}

/** Changes the order, the choice or both on one platform; each platform has a version of its own. */
export function changePaymentPolicy(till: Till, fields: Fields): PaymentPolicy {
  const platform = fields.oneOf('platform', registerPlatforms);
  const choices = choicesOf(till);
  const present = choices[platform];
  if (fields.text('expected_version') !== versionOf(present))
    throw conflict('付款方式刚刚在其他设备修改过，请重新读取后再改。');
  const order = fields.has('order') ? readMethods(fields, 'order') : present.order;
  if (order.length !== paymentMethods.length) throw invalidInput('付款方式的顺序不完整。', 'order');
  const enabled = fields.has('enabled') ? readMethods(fields, 'enabled') : present.enabled;
  writeTillSetting(till.db, settingName, { ...choices, [platform]: { order, enabled } });
  return paymentPolicy(till);
}

function readMethods(fields: Fields, name: string): PaymentMethod[] {
  const codes = fields.texts(name, paymentMethods.length);
  const methods = paymentMethods.filter((method) => codes.includes(method));
  if (methods.length !== codes.length) throw invalidInput('请检查付款方式。', name);
  return methods.sort((a, b) => codes.indexOf(a) - codes.indexOf(b));
}
