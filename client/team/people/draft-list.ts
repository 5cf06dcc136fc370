import { jobs, profileFieldLabels, profileFields, type TeamPeopleList } from '../../../contract/people';

/** What can be prepared before a store is chosen. */
export const draftList: TeamPeopleList = {
  enabled: true,
  upgrade_required: false,
  can_create: true,
  can_enable: false,
  can_manage_devices: true,
  can_grant_team: false,
  can_manage_payment_terminals: false,
  original_devices_sync: 'pending',
  items: [],
  legacy_pending: [],
  job_options: Object.fromEntries(Object.entries(jobs).map(([job, { label }]) => [job, label])),
  job_details: jobs,
  field_labels: profileFieldLabels,
  access: Object.fromEntries(profileFields.map((field) => [field, { write: true }])),
  feature_permission_catalog: [],
  cashier_registers: [],
  cashier_devices: [],
};
