/*
 * Checks both directions between the text of rights and the grants: tolerant separators, blank
 * lines, unknown rights and refused lines.
 */
import { expect, test } from 'vitest';
import type { ScaleTrackingSettings } from '../../../contract/scale-labels';
import { grantText, readGrants } from './grant-lines';

const format = '员工权限格式：用户编号：查看，扫码，作废';

test.each<[string, Record<string, string[]> | string]>([
  ['12：查看，扫码', { 12: ['read', 'scan'] }],
  ['12:read,void', { 12: ['read', 'void'] }],
  ['\n  12 ： 作废 ，, 查看,\r\n\n 7:', { 12: ['void', 'read'], 7: [] }],
  ['12：盘点', { 12: ['盘点'] }],
  ['', {}],
  ['12 查看', format],
  ['：查看', format],
  ['12：查看\n12:扫码', '“12”写了两行'],
])('the rights %j', (text, result) => {
  // toThrow with a string looks for a part of the message, so a case may give just its telling
  // words.
  if (typeof result === 'string') expect(() => readGrants(text)).toThrow(result);
  else expect(readGrants(text)).toEqual(result);
});

test('rights that were shown are read as they were, also unknown ones', () => {
  // "manage" has no word of its own here, so it must pass through unchanged both ways.
  const grants: ScaleTrackingSettings['grants'] = { 100482: ['read', 'manage'], 100977: ['scan', 'void'] };
  const text = grantText({ grants, grant_accounts: {} });
  expect(text).toBe('100482：查看，manage\n100977：扫码，作废');
  expect(readGrants(text)).toEqual(grants);
});
