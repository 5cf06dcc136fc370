import {
  jobKeys,
  type PersonProfileRecord,
  type ProfileField,
  type ProfileSave,
  profileFields,
} from '../../../contract/people';

const isProfileField = (name: string): name is ProfileField => profileFields.some((field) => field === name);

/** In the order in which the server wants them shown. */
export const shownFields = ({ field_labels }: PersonProfileRecord): ProfileField[] =>
  Object.keys(field_labels).filter(isProfileField);

export interface ProfileInputs {
  readonly deviceName: string;
  readonly holderName: string;
  /** Empty where none was chosen. */
  readonly job: string;
  /** Of the optional fields those that the user has changed. */
  readonly changed: ReadonlyMap<ProfileField, string>;
}

/** Only what may be written goes out: one field too many, and the whole record is refused. */
export function profileSave(profile: PersonProfileRecord, inputs: ProfileInputs): ProfileSave {
  const written = [...inputs.changed].filter(([field]) => profile.field_policy[field]?.write === true);
  const job = jobKeys.find((key) => key === inputs.job);
  return {
    display_name: inputs.holderName,
    device_name: inputs.deviceName.trim(),
    expected_revision: profile.revision,
    fields: Object.fromEntries(written),
    ...(job && { job_key: job }),
  };
}

export function exportableFields(profile: PersonProfileRecord): ProfileField[] {
  if (profile.object_type === 'cashier_device') return [];
  return shownFields(profile).filter((field) => profile.access[field]?.read && profile.field_policy[field]?.export);
}
