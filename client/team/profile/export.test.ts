/*
 * Checks the object written for a person whose identity document may be read but, by the field
 * policy, not exported.
 */
import { expect, test } from 'vitest';
import type { PersonProfileRecord } from '../../../contract/people';
import { exportRecord } from './export';

test('the file has what may leave the shop, under the names that the user knows', () => {
  const allowed = { read: true, write: true, export: true };
  const profile = {
    object_type: 'person',
    display_name: '李美华',
    staff_number: '6001',
    field_labels: { identity_document: '身份证号', contact: '联系方式', gender: '性别' },
    access: { identity_document: allowed, contact: allowed, gender: allowed },
    field_policy: { identity_document: { ...allowed, export: false }, contact: allowed, gender: allowed },
  } as unknown as PersonProfileRecord;
  // The empty number makes the expected 6001 come from the profile. Gender could be exported but
  // has no value here, so it must not appear.
  const reply = {
    display_name: '李美华',
    staff_number: '',
    fields: { identity_document: '1', contact: '11 4000 1000' },
  };
  expect(exportRecord(profile, reply)).toEqual({
    姓名: '李美华',
    店内编号: '6001',
    资料: { 联系方式: '11 4000 1000' },
  });
});
