/*
 * Checks which addresses count as program files and which cache names belong to an earlier
 * release. The tested module reads its globals while it loads, so they are stubbed first and the
 * import comes after them.
 */
import { describe, expect, test, vi } from 'vitest';

vi.stubGlobal('self', { location: new URL('https://shop.example/sw.js') });
vi.stubGlobal('__RELEASE_VERSION__', '1.32.48');
vi.stubGlobal('__RELEASE_ASSET_REVISION__', '0123456789abcdef');
// The picture carries a tag here, while the table below asks for it without one: the query is cut
// off before paths are compared.
vi.stubGlobal('__SHELL__', ['/', '/login', '/app', '/icons/till.png?v=0123456789abcdef']);
vi.stubGlobal('__PAYMENT_ICON_ASSETS__', []);
/**
 * A static import would be hoisted above the stubs and fail on the undefined globals.
 */
const { earlierProgramCache, programResource } = await import('./program-files');

describe('what belongs to the program', () => {
  test.each([
    ['/app?open=system', true],
    ['/icons/till.png', true],
    ['/icons/other.png', false],
    ['/earlier-release.js', true],
    ['/Older_one.2.css?v=1', true],
    ['/nested/file.js', false],
    ['/-odd.js', false],
    ['/__varno_release_ready__', true],
    ['/admin', false],
    ['/device-setup.html', false],
    ['/employee.js', false],
    ['/employee-card-summary.css', true],
    ['/employee-card-summary.js', true],
    ['/employee-card-summary.html', false],
    ['/developer.js', false],
    ['/api/program.js', false],
    ['https://elsewhere.example/app', false],
  ])('%s: %s', (address, isProgram) => {
    expect(programResource(new URL(address, 'https://shop.example'))).toBe(isProgram);
  });
});

// Numbers are compared from the left and a lacking one counts as 0: v1_31 is earlier because 31 <
// 32, while 1-32-48.0 equals the present 1.32.48. A suffix or a fifth number does not fit the name
// pattern.
test.each([
  ['lumatra-shell-web-1.32.47', true],
  ['lumatra-shell-v1_31', true],
  ['lumatra-shell-1-32-9', true],
  ['lumatra-shell-web-v1', true],
  ['lumatra-shell-web-1.32.48', false],
  ['lumatra-shell-v1-32-48.0', false],
  ['lumatra-shell-1.32.48.1', false],
  ['lumatra-shell-web-2', false],
  ['lumatra-shell-web-1.0-beta', false],
  ['lumatra-shell-web-1.0.0.0.0', false],
  ['photos-1.0', false],
])('the cache %s is of an earlier release: %s', (name, isEarlier) => {
  expect(earlierProgramCache(name)).toBe(isEarlier);
});
