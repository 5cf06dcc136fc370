/*
 * Turns the fields of a request into checked values for a person or a till: names, profile fields,
 * permissions and the policy of a cashier. Single-line texts go through readLine, which the other
 * readers build on, and a refused value throws invalidInput. Profile fields and permissions are
 * also checked against the manager who sends them, so the same input can pass for one manager and
 * fail for another.
 */
import { type CashierPolicy, type FeaturePermission, type ProfileField, profileFields } from '../../contract/people';
import type { Id } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { isDay, storeDay } from '../store/store-time';
import { permissionLabel, permissionsFor } from './jobs';
import { mayGive, mayReadFields, type TeamManager } from './managers';
import type { Person } from './people';

/** Every refusal names its field: a form takes one without for an answer that was lost, and keeps what it sent. */

const longestName = 64;

export function readName(fields: Fields, name: 'display_name' | 'device_name', missing: string): string {
  const text = readLine(fields, name, longestName);
  if (!text) throw invalidInput(missing, name);
  return text;
}

/** One line, trimmed. */
export function readLine(fields: Fields, name: string, longest: number): string {
  // The wide limit lets a text of, say, 65 characters reach the check below, whose message names
  // the real limit. A field that wasn't sent counts as empty.
  const text = fields.has(name) ? fields.text(name, { min: 0, max: 10_000 }) : '';
  if (/\p{Cc}/u.test(text)) throw invalidInput('请删除换行或特殊控制字符', name);
  if (text.length > longest) throw invalidInput(`最多填写${longest}个字`, name);
  return text;
}

const isDateField = (name: ProfileField): boolean => name.endsWith('_date');

/** What was sent of them; an empty text takes the old one away. */
export function readProfileFields(sent: Fields, manager: TeamManager, now: number): Person['fields'] {
  return Object.fromEntries(
    Object.keys(sent.values).map((key) => {
      // Keys come from the sender, so each is matched against the known fields first. A single
      // unknown key refuses the whole request. Fields that weren't sent are missing from the
      // result, which keeps them apart from those sent empty.
      const name = profileFields.find((field) => field === key);
      if (!name || !mayReadFields(manager)) throw invalidInput('您不能填写这项资料', key);
      return [name, readProfileField(sent, name, now)];
    }),
  );
}

function readProfileField(sent: Fields, name: ProfileField, now: number): string {
  const text = readLine(sent, name, name === 'contact' ? 160 : 64);
  // Has to come before the format checks, or an identity number or a date could never be emptied.
  if (text === '') return text;
  if (name === 'identity_document' && !/^\d{8}$/.test(text)) throw invalidInput('身份证号必须是8位数字', name);
  if (isDateField(name)) {
    if (!isDay(text)) throw invalidInput('请选择有效日期', name);
    // Today is the store's day at the given time, and is itself allowed.
    if (text > storeDay(now)) throw invalidInput('日期不能晚于今天', name);
  }
  return text;
}

/** Who may change products may look at them. */
const implied: Partial<Record<FeaturePermission, FeaturePermission>> = {
  product_lan_modify: 'product_lan_view',
  product_internet_modify: 'product_internet_view',
};

/** Rights that the person has already may stay, whoever saves. */
export function readPermissions(
  fields: Fields,
  name: 'feature_permissions' | 'permissions',
  manager: TeamManager,
  { object_type, held }: { object_type: Person['object_type']; held: readonly FeaturePermission[] },
): FeaturePermission[] {
  const possible = permissionsFor(object_type);
  const sent = fields.texts(name, 100).map((code) => {
    const permission = possible.find((known) => known === code);
    if (!permission) throw invalidInput('这项功能不能开通给此账号。', name);
    return permission;
  });
  // product_lan_modify sent alone becomes product_lan_modify and product_lan_view. The added right
  // then passes the same check as those that were sent.
  const wanted = new Set(sent.flatMap((permission) => [permission, implied[permission] ?? permission]));
  const refused = [...wanted].find((permission) => !held.includes(permission) && !mayGive(manager, permission));
  if (refused === 'team') throw invalidInput('“团队”权限只能由店主开通。', name);
  if (refused) throw invalidInput(`您自己没有“${permissionLabel(refused)}”权限，不能开通给别人。`, name);
  // Filtering the possible rights, not the sent ones, gives a fixed order without duplicates.
  return possible.filter((permission) => wanted.has(permission));
}

const isWeekday = (day: unknown): day is number => typeof day === 'number' && [0, 1, 2, 3, 4, 5, 6].includes(day);
/**
 * 08:00 and 23:59 pass; 8:00 and 24:00 don't.
 */
const timeOfDay = /^([01]\d|2[0-3]):[0-5]\d$/;

export function readPolicy(fields: Fields, registers: readonly { id: Id }[]): CashierPolicy {
  const policy = fields.has('cashier_policy') ? fields.record('cashier_policy') : undefined;
  if (!policy) throw invalidInput('请选择使用日期、时间和收银台。', 'weekdays');
  const days: unknown = policy.values.weekdays;
  // The length is checked on its own because every() is true for an empty list.
  if (!Array.isArray(days) || days.length === 0 || !days.every(isWeekday))
    throw invalidInput('请至少选择一天。', 'weekdays');
  // Sorting compares as text, which is right for the single digits 0 to 6: [5, 1, 5] becomes [1,
  // 5].
  const weekdays = [...new Set(days)].sort();
  const time = (name: 'starts_at' | 'ends_at'): string =>
    policy.text(name, { pattern: timeOfDay, message: '请填写开始和结束时间，例如 08:00。' });
  const register_ids = policy.texts('register_ids', 100);
  if (register_ids.length === 0 || !register_ids.every((id) => registers.some((register) => register.id === id)))
    throw invalidInput('请至少选择一个本店的收银台。', 'register_ids');
  return { weekdays, starts_at: time('starts_at'), ends_at: time('ends_at'), register_ids };
}
