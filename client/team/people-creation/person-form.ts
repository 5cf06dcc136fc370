/*
 * Builds the form that prepares a new person or device for one job and turns what is filled in
 * into a draft for the caller to send. The job decides the shape: a cashier gets the register
 * policy, any other job a holder's name and the optional profile fields. Inputs are indexed by
 * name in one table, so check, mark and clearMarks reach a field, the policy or the permissions in
 * the same way. Nothing is stored apart from the controls, so draft and check read the values of
 * the moment they are called.
 */
import {
  cashierPermissions,
  type FeaturePermission,
  type JobDetail,
  type JobKey,
  profileFields,
  type TeamPeopleList,
} from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { html, setHtml } from '../../core/dom';
import { createProfileField, createTeamCheck, createTeamField, type TeamField } from '../fields/field';
import { nameLength } from '../fields/field-rules';
import { createPolicyForm, missingInPolicy } from './cashier-policy';
import { type CheckGroup, createCheckGroup, type FormPart } from './check-group';
import { deviceLabel, tillRecordNote } from './device-labels';
import { createFold } from './fold';
import type { PersonDraft } from './pending-creation';

export interface PersonForm {
  readonly element: HTMLElement;
  readonly firstField: TeamField;
  draft(): PersonDraft;
  /** Checks everything, shows what is wrong and leads there; empty when nothing is. */
  check(): string;
  /** Shows what is wrong with a field, where the form has it. */
  mark(name: string, problem: string): void;
  clearMarks(): void;
}

/** What somebody needs to be of use on the first day; the owner sees it before saving, and can take it away. */
const usual: readonly FeaturePermission[] = ['product_lan_view', 'print_labels', 'cashier'];

const missingPolicy = '请至少选择一个收银台和一天，并填写开始和结束时间。';

export function createPersonForm(storeId: Id, job: JobKey, list: TeamPeopleList): PersonForm {
  // A job without details still gets a form: its label comes from job_options, then the general
  // word, and the empty Spanish name adds nothing to the heading.
  const detail = list.job_details[job] ?? { label: list.job_options[job] ?? '员工', spanish: '', start: '' };
  const label = deviceLabel(job, detail.label);
  const device = createTeamField('device_name', '设备名称', {
    required: true,
    maxLength: nameLength,
    placeholder: deviceExample(job, label),
  });
  const permissions = permissionGroup(job, list);
  const policy = job === 'cashier' ? createPolicyForm(list.cashier_registers) : null;
  const holder = policy
    ? null
    : createTeamField('display_name', '持有人姓名', { required: true, maxLength: nameLength });
  // A cashier gets no optional fields, so the fold for them is left out and the draft carries an
  // empty fields object.
  const more = policy ? [] : optionalFields(list);

  const fields = [device, ...(holder ? [holder] : []), ...more];
  // The keys are the names that mark looks up, so a problem reported under a control's name, a
  // policy part's name or feature_permissions lands on the right part.
  const parts: Readonly<Record<string, FormPart>> = {
    ...Object.fromEntries(fields.map((field) => [field.control.name, field])),
    ...policy?.parts,
    feature_permissions: permissions,
  };

  const element = document.createElement('div');
  element.className = 'team-creator-form';
  setHtml(element, heading(job, label, detail));
  // Both folds receive their summary as a function, not as text, so each call reads what is filled
  // in or ticked by then.
  element.append(
    inColumns(device, ...(holder ? [holder] : [])),
    ...(policy?.elements ?? []),
    ...(more.length ? [createFold('更多资料', () => filledIn(more), inColumns(...more))] : []),
    createFold('可以使用的功能', () => labelsOf(permissions, list), permissions.element),
  );

  const draft = (): PersonDraft => {
    // Trimmed once and used twice: a cashier form has no holder, so the device name also serves as
    // display_name.
    const deviceName = device.control.value.trim();
    return {
      store_id: storeId,
      display_name: holder ? holder.control.value : deviceName,
      device_name: deviceName,
      job_key: job,
      feature_permissions: permissions.ticked() as FeaturePermission[],
      fields: Object.fromEntries(more.map(({ control }) => [control.name, control.value])),
      ...(policy ? { cashier_policy: policy.policy() } : {}),
    };
  };
  const mark = (name: string, problem: string): void => {
    const part = parts[name];
    part?.show(problem);
    // An empty problem gives no fold, so removing a mark never opens one. A real problem opens the
    // fold around its part, as it would otherwise stay hidden.
    const fold = problem && part?.element.closest('details');
    if (fold) fold.open = true;
  };
  const check = (): string => {
    // The map runs check on every field before the first problem is taken, in the order device,
    // holder, optional fields. The policy is looked at only once these all pass.
    const [wrong] = fields.map((field) => ({ field, problem: field.check() })).filter(({ problem }) => problem);
    if (wrong) {
      // Marking comes before focusing because a control inside a closed details element can't take
      // the focus.
      mark(wrong.field.control.name, wrong.problem);
      wrong.field.control.focus();
      return wrong.problem;
    }
    // Each missing part of the policy gets its own short mark, while the caller receives one
    // sentence for them all.
    const missing = policy ? missingInPolicy(policy.policy()) : [];
    for (const name of missing) mark(name, '请选择');
    return missing.length ? missingPolicy : '';
  };
  const clearMarks = (): void => {
    for (const part of Object.values(parts)) part.show('');
  };
  return { element, firstField: device, draft, check, mark, clearMarks };
}

const explanations = {
  person: '填好这两项就能保存，其余以后可以在人员卡片里补。',
  cashier: tillRecordNote,
};

function heading(job: JobKey, label: string, { spanish }: JobDetail) {
  const explanation = job === 'cashier' ? explanations.cashier : explanations.person;
  return html`<h4>添加${label}${spanish && ` ${spanish}`}</h4><p class="note">${explanation}</p>`;
}

function deviceExample(job: JobKey, label: string): string {
  if (job === 'manager') return '例如：店长办公室设备';
  if (job === 'cashier') return '例如：1号收银电脑';
  return job === 'custom' ? '例如：仓库手机' : `例如：1号${label}`;
}

function inColumns(...fields: TeamField[]): HTMLElement {
  const element = document.createElement('div');
  element.className = 'team-creator-fields';
  element.append(...fields.map((field) => field.element));
  return element;
}

const optionalFields = ({ field_labels, access }: TeamPeopleList): TeamField[] =>
  Object.entries(field_labels).flatMap(([key, label]) => {
    // The labels are keyed by plain strings; this lookup narrows a key to a known profile field.
    // Labels of unknown fields, and fields without write access, are dropped.
    const name = profileFields.find((field) => field === key);
    return name && access[name]?.write ? [createProfileField(name, label)] : [];
  });

const filledIn = (fields: readonly TeamField[]): string => {
  const count = fields.filter(({ control }) => control.value).length;
  return count ? `已填 ${count} 项` : '选填';
};

/** A manager may do everything; "team" is for the owner to give. */
function permissionGroup(job: JobKey, list: TeamPeopleList): CheckGroup {
  const isOffered = (code: FeaturePermission): boolean =>
    job !== 'cashier' || cashierPermissions.some((permission) => permission === code);
  // For a manager all boxes are ticked and locked. Otherwise the last comparison splits the usual
  // three: a cashier starts with cashier alone, since product_lan_view gives false === true, while
  // a butcher starts with product_lan_view and print_labels but not cashier.
  const checks = list.feature_permission_catalog
    .filter(({ permission_code }) => isOffered(permission_code))
    .map(({ permission_code: code, label }) =>
      createTeamCheck(`feature_permission_${code}`, label, {
        value: code,
        checked: job === 'manager' || (usual.includes(code) && (code === 'cashier') === (job === 'cashier')),
        disabled: job === 'manager' || (code === 'team' && !list.can_grant_team),
      }),
    );
  const title = job === 'manager' ? '店长可以使用本店全部功能' : '保存后随时可以在卡片里更改';
  return createCheckGroup('feature_permissions', title, checks);
}

function labelsOf(permissions: CheckGroup, { feature_permission_catalog }: TeamPeopleList): string {
  // Up to three permissions are named, in the order of the catalogue; four ticked ones become a
  // count.
  const ticked = permissions.ticked();
  if (ticked.length > 3) return `已选 ${ticked.length} 项`;
  const labels = feature_permission_catalog.filter(({ permission_code }) => ticked.includes(permission_code));
  return labels.map(({ label }) => label).join('、') || '还没有选择';
}
