/*
 * Makes person records and people lists with complete defaults, so a caller names only what
 * matters to it; changes are spread last and win.
 */
import type { TeamPeopleList, TeamPersonRecord } from '../../contract/people';
import { draftList } from './people/draft-list';

export const person = (id: string, changes: Partial<TeamPersonRecord> = {}): TeamPersonRecord => ({
  id,
  publicid: id,
  object_type: 'person',
  kind: 'person',
  role: 'carnicero',
  device_name: `${id}的手机`,
  display_name: id,
  job_key: 'carnicero',
  status: 'active',
  staff_number: '6001',
  username: '',
  user_number: '',
  login_account: '6001000001',
  avatar_url: null,
  feature_permissions: [],
  can_edit: true,
  read_only_device: false,
  source_device_id: null,
  payment_terminal: null,
  ...changes,
});

/**
 * The draft list says pending for the older devices, so verified is put over it before the
 * changes.
 */
export const listOf = (items: TeamPersonRecord[], changes: Partial<TeamPeopleList> = {}): TeamPeopleList => ({
  ...draftList,
  original_devices_sync: 'verified',
  items,
  ...changes,
});
