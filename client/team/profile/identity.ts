/*
 * Builds the fields of a profile as a map from name to field, and the element that shows them in
 * the same order. The record decides which exist: a till device gets no holder's name and no
 * optional fields, and a job can be chosen only where a number may still be assigned. Saving reads
 * the same map and takes a missing entry to mean that there is no such control.
 */
import type { PersonProfileRecord, ProfileField } from '../../../contract/people';
import { createProfileField, createTeamField, type TeamField } from '../fields/field';
import { nameLength } from '../fields/field-rules';
import { isCashierDevice, type ProfilePanel, part } from './panel';
import { shownFields } from './save-rules';

/** The fields of a profile by their names: `device_name`, `display_name`, `job_key` and the optional ones. */
export interface IdentityForm {
  readonly element: HTMLElement;
  readonly fields: ReadonlyMap<string, TeamField>;
  /** Opens what the user may write and begins with the first of it. */
  edit(): void;
}

export function createIdentityForm({ person }: ProfilePanel, profile: PersonProfileRecord): IdentityForm {
  const isDevice = isCashierDevice(person, profile);
  const fields = new Map<string, TeamField>();
  const name = { required: true, maxLength: nameLength, disabled: !profile.can_edit };
  fields.set('device_name', createTeamField('device_name', '设备名称', { ...name, value: profile.device_name }));
  if (!isDevice) {
    fields.set('display_name', createTeamField('display_name', '持有人姓名', { ...name, value: profile.display_name }));
    for (const field of shownFields(profile)) {
      const optional = optionalField(field, profile);
      if (optional) fields.set(field, optional);
    }
  }
  const element = part('div', 'team-profile-fields', ...[...fields.values()].map((field) => field.element));
  // Once there is a number, `job_key` isn't in the map, and saving then sends no job.
  if (profile.can_assign_number && !profile.staff_number) {
    const job = jobField(profile);
    fields.set('job_key', job);
    element.append(
      job.element,
      part(
        'p',
        'team-profile-note',
        '编号不代表设备已获许可，不自动增加权限；店主保留平台号，收银台不在这里建成人员。',
      ),
    );
  }

  // Goes by the write access of each field: one that was drawn disabled for want of `can_manage`
  // is opened by edit().
  const writable = new Set<string>([
    'display_name',
    ...shownFields(profile).filter((field) => profile.access[field]?.write),
  ]);
  return {
    element,
    fields,
    edit() {
      for (const [field, { control }] of fields) if (writable.has(field)) control.disabled = false;
      // The map keeps the order of insertion, so this is the first open field on the screen. With
      // none open the focus stays where it is.
      [...fields.values()].find(({ control }) => !control.disabled)?.control.focus();
    },
  };
}

/** Null for a field that the user may neither see nor write. */
function optionalField(field: ProfileField, profile: PersonProfileRecord): TeamField | null {
  const { read = false, write = false } = profile.access[field] ?? {};
  if (!read && !write) return null;
  // Where the user may write but not read, the field begins empty even if the record brings a
  // value.
  const created = createProfileField(field, profile.field_labels[field] ?? '', read ? profile.fields[field] : '');
  created.control.disabled = !(write && profile.can_manage);
  if (!read && created.control instanceof HTMLInputElement) created.control.placeholder = '不能查看，可以重新填写';
  return created;
}

function jobField({ job_options }: PersonProfileRecord): TeamField {
  const jobs = Object.entries(job_options).map(([job, label]) => [job, label] as const);
  // The empty first choice stands for no job: profileSave() leaves `job_key` out for it.
  return createTeamField('job_key', '明确岗位后分配店内编号：', { choices: [['', '请选择岗位'], ...jobs] });
}
