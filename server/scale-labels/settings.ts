/*
 * Shows, checks and saves how a store tracks its scale labels: the rule for reading barcodes, the
 * way sales are matched and who holds which rights. Two databases take part: people come from the
 * accounts database, the settings from the store's own in `access.db`. Both `setUp` and
 * `changeSettings` first build complete settings with `readSettings`, which refuses bad input
 * before a transaction begins. They then read the present settings again inside an immediate
 * transaction, because those in `access` may be out of date by then.
 */
import type { Database } from 'better-sqlite3';
import {
  type ScaleLabelAccount,
  type ScaleLabelRight,
  type ScaleTrackingSettings,
  scaleLabelRights,
  usualScaleRule,
} from '../../contract/scale-labels';
import type { Id } from '../../contract/values';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { readRule } from '../store/scale-labels/label-rule';
import { type ScaleSettings, saveScaleSettings, scaleSettings } from '../store/scale-labels/settings';
import { settleFoundLabels } from '../store/scale-labels/settling';
import type { ScaleAccess } from './access';

/**
 * The key is the user number, the same as in `grants`, so a page can look up the name for a grant.
 */
type Accounts = Record<string, ScaleLabelAccount>;

/** Who else may do what is told only to those who decide it. */
export function shownSettings(accounts: Database, access: ScaleAccess): ScaleTrackingSettings {
  const { settings, rights, storeId, resourceId } = access;
  // Without the right to manage, grants and people stay empty, and so do both account lists below;
  // the answer keeps its shape.
  const grants = rights.includes('manage') ? (settings?.grants ?? {}) : {};
  const people = rights.includes('manage') ? peopleOf(accounts, resourceId) : [];
  // Before the first setup this gives the usual rule and the mode `preview` as a starting point,
  // with `configured` false to tell them from saved values.
  return {
    configured: settings !== undefined,
    store_id: storeId,
    permissions: [...rights],
    rule: settings?.rule ?? usualScaleRule,
    sync_mode: settings?.sync_mode ?? 'preview',
    grants,
    grant_accounts: accountsOf(accounts, Object.keys(grants)),
    suggested_accounts: byNumber(people.filter((one) => one.staff_role !== 'manager' && !(one.user_number in grants))),
  };
}

interface StaffMember extends ScaleLabelAccount {
  staff_role: string | null;
}

/**
 * An account with several grants for the resource gives one row. `max` passes over nulls, so a
 * grant with a role and one without yield the role; null is left where no grant has one.
 */
const peopleOf = (accounts: Database, resourceId: Id): StaffMember[] =>
  accounts
    .prepare<[Id], StaffMember>(
      `SELECT user_number, display_name, max(staff_role) AS staff_role FROM grants JOIN accounts a ON a.id = account_id
       WHERE resource_id = ? AND status = 'active' GROUP BY a.id ORDER BY display_name`,
    )
    .all(resourceId);

/**
 * Copies the two fields by name, so that `staff_role` from `peopleOf` doesn't go out with the
 * answer.
 */
const byNumber = (people: readonly ScaleLabelAccount[]): Accounts =>
  Object.fromEntries(people.map(({ user_number, display_name }) => [user_number, { user_number, display_name }]));

/** Also of people who have left. */
const accountsOf = (accounts: Database, userNumbers: readonly string[]): Accounts =>
  byNumber(
    accounts
      .prepare<[string], ScaleLabelAccount>(
        'SELECT user_number, display_name FROM accounts WHERE user_number IN (SELECT value FROM json_each(?))',
      )
      .all(JSON.stringify(userNumbers)),
  );

/** The first setup, which stands: whoever sends another one at the same time is told so. */
export function setUp(accounts: Database, access: ScaleAccess, fields: Fields): void {
  const settings = readSettings(accounts, access, fields);
  // If settings exist, the same account and device sending the same rule again passes quietly and
  // nothing is written, so a request repeated after a lost answer succeeds. Another device or
  // another rule is a conflict.
  const set = access.db.transaction(() => {
    const present = scaleSettings(access.db);
    if (!present) saveScaleSettings(access.db, settings);
    else if (present.set_up_by !== settings.set_up_by || !isSameRule(present, settings))
      throw conflict('另一位管理员刚刚完成了设置，以先保存的为准。请重新打开此页面查看。', 'ALREADY_CONFIGURED');
  });
  // Immediate takes the write lock before the read. Otherwise two setups could both find nothing
  // present.
  set.immediate();
}

export function changeSettings(accounts: Database, access: ScaleAccess, fields: Fields, now: number): void {
  const settings = readSettings(accounts, access, fields);
  // Asked for at every save in active mode, also when the mode was active before.
  if (settings.sync_mode === 'active' && !fields.flag('verified_sales'))
    throw invalidInput('请先核对预览中找到的销售，勾选“已核对销售”后再启用自动核销。', 'verified_sales');
  const change = access.db.transaction(() => {
    const present = scaleSettings(access.db);
    // `readSettings` starts from version 1 and the present sender; `withHistory` is spread last so
    // that it overrides these with what was kept.
    saveScaleSettings(access.db, present ? { ...settings, ...withHistory(present, settings, now) } : settings);
    // Runs after the save and in the same transaction: if settling fails, the new settings are
    // undone too.
    if (settings.sync_mode === 'active') settleFoundLabels(access.db, now);
  });
  change.immediate();
}

/** What a change leaves as it is, and what it adds to the rules that held before. */
function withHistory(present: ScaleSettings, next: ScaleSettings, now: number): Partial<ScaleSettings> {
  const { rule, rule_version, earlier_rules = [], set_up_by } = present;
  // With version 3 saved, a change of mode or grants stays at 3. A new rule becomes version 4, and
  // the old one goes to the front of `earlier_rules` as version 3, ended now.
  if (isSameRule(present, next)) return { rule_version, earlier_rules, set_up_by };
  return {
    rule_version: rule_version + 1,
    earlier_rules: [{ rule, rule_version, ended_at: now }, ...earlier_rules],
    set_up_by,
  };
}

/**
 * Compares text, so the order of properties counts: the same values in another order would pass
 * for a new rule and raise the version.
 */
const isSameRule = (one: ScaleSettings, other: ScaleSettings): boolean =>
  JSON.stringify(one.rule) === JSON.stringify(other.rule);

function readSettings(accounts: Database, access: ScaleAccess, fields: Fields): ScaleSettings {
  if (!fields.flag('confirmed')) throw invalidInput('请先核对标签金额，并勾选确认。', 'confirmed');
  return {
    rule: readRule(fields.record('rule')),
    rule_version: 1,
    sync_mode: fields.oneOf('sync_mode', ['preview', 'active', 'off'], '请选择销售核对方式。'),
    grants: readGrants(accounts, access, fields.record('grants')),
    set_up_by: `${access.accountId} ${access.deviceId}`,
  };
}

function readGrants(
  accounts: Database,
  { resourceId, settings }: ScaleAccess,
  grants: Fields,
): ScaleSettings['grants'] {
  // Who has left may stay in the list: else nobody could save it until they are taken out.
  const known = new Set([
    ...peopleOf(accounts, resourceId).map(({ user_number }) => user_number),
    ...Object.keys(settings?.grants ?? {}),
  ]);
  // A user number has to belong to the store's people or to the grants saved so far; a single
  // unknown one refuses the whole list.
  const read = Object.keys(grants.values).map((userNumber): [string, ScaleLabelRight[]] => {
    if (!known.has(userNumber)) throw invalidInput(`本店没有用户编号为“${userNumber}”的员工，请核对。`, 'grants');
    const words = grants.texts(userNumber, 20);
    const unknown = words.find((word) => !scaleLabelRights.some((right) => right === word));
    if (unknown !== undefined) throw invalidInput(`不认识权限“${unknown}”，可用：查看、扫码、作废。`, 'grants');
    // Filtering the contract's list, not the words sent, gives a fixed order and drops duplicates:
    // a right sent twice is kept once. An empty list stays as an entry without rights.
    return [userNumber, scaleLabelRights.filter((right) => words.includes(right))];
  });
  return Object.fromEntries(read);
}
