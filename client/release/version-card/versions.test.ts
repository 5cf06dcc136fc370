/*
 * Pins down the comparison of versions and the wording of package sizes, mostly at their edges.
 */
import { expect, test } from 'vitest';
import { formatClientPackageSize, isNewerClientVersion } from './versions';

// An empty text counts as 0, so "1" is newer than it, while "none" holds no number and makes
// either order false.
test.each([
  ['1.2.10', '1.2.9', true],
  ['1.10', '1.9', true],
  ['v1.2.1', '1.2', true],
  ['V2', '1.9.9', true],
  ['1.x.3', '1.2', true],
  ['1.2', '1.2.0', false],
  ['1.2.0', '1.2', false],
  ['1.9.9', '2', false],
  ['1', '', true],
  ['', '1.0', false],
  ['none', '1.0', false],
  ['1.0', 'none', false],
])('whether %j is newer than %j', (candidate, current, isNewer) => {
  expect(isNewerClientVersion(candidate, current)).toBe(isNewer);
});

test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1_048_576, '1.0 MB'],
  [0, '大小未知'],
  [-4, '大小未知'],
  [undefined, '大小未知'],
])('a package of %s bytes is shown as %s', (size, text) => {
  expect(formatClientPackageSize(size)).toBe(text);
});
