/*
 * Checks the username rules in two tables; names are normalized before the check, since lower-case
 * letters alone would make it fail.
 */
import { expect, test } from 'vitest';
import { limitMemberUsername, normalizeMemberUsername, usernameProblem } from './username-rules';

const form = '用户名须为 4–16 位中文、字母或数字';

test.each([
  ['张三', ''],
  ['ana1', ''],
  ['abc', form],
  ['张', form],
  ['ana-1', form],
  ['ana_1', form],
  ['ana 1', form],
  ['ÄNDERN', form],
  ['1234', '用户名不能全是数字'],
  ['ABCDEFGHIJKLMNO中', form],
])('the username %s has the problem "%s"', (name, problem) => {
  expect(usernameProblem(normalizeMemberUsername(name))).toBe(problem);
});

// In the last row 15 letters and 中 make 17 units; the cut ends there, so Z is dropped too.
test.each([
  ['一二三四五六七八九十', '一二三四五六七八'],
  ['A一二三四五六七八', 'A一二三四五六七'],
  ['ABCDEFGHIJKLMNO中Z', 'ABCDEFGHIJKLMNO'],
])('%s is cut between characters', (name, kept) => {
  expect(limitMemberUsername(name)).toBe(kept);
});
