/*
 * Checks how the last-used times reach the page and when they are asked for, with a mocked api and
 * a small card of four lines. Each test starts from fresh grants and no read under way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHidden } from '../../ui/page-under-test';
import { followLastUsed, refreshDeviceGrantLastUsed } from './last-used';

const grant = (id: string, last_used_at: string | null) => ({
  id,
  resource_id: '7',
  device_id: `device-${id}`,
  last_used_at,
});
const api = vi.fn();
const shown = () =>
  [...document.querySelectorAll('[data-device-grant-last-used]')].map(({ textContent }) => textContent);

beforeEach(() => {
  api.mockReset();
  // Each line begins with its bare id as text, so a line that still reads 2 or 4 was never written
  // to.
  document.body.innerHTML = `<details id="storeStaffAccessCard" open><summary></summary>${['1', '2', '3', '4']
    .map((id) => `<span data-device-grant-last-used="${id}">${id}</span>`)
    .join('')}</details>`;
  const grants = [
    grant('1', '2026-01-02T10:00:00Z'),
    grant('2', '2026-01-02T10:00:00Z'),
    grant('3', null),
    grant('4', null),
  ];
  Object.assign(state, { databaseAccess: { grants }, deviceGrantActivityRead: null });
  provide({ api, notice: vi.fn(), selectedDatabaseResource: () => ({ id: '7' }) as never });
});

// The first grant gets a later time and the third its first one, so both lines change. The second
// is offered an earlier time and the fourth another device_id, so both stay.
test('a device’s last visit moves on, never back, and never to that of another device', async () => {
  api.mockResolvedValue({
    items: [
      grant('1', '2026-01-03T10:00:00Z'),
      grant('2', '2026-01-01T10:00:00Z'),
      grant('3', '2026-01-01T10:00:00Z'),
      { ...grant('4', '2026-01-03T10:00:00Z'), device_id: 'another' },
    ],
  });
  // Two calls in the same moment must share one request.
  await Promise.all([refreshDeviceGrantLastUsed(), refreshDeviceGrantLastUsed()]);
  expect(api).toHaveBeenCalledOnce();
  expect(shown()).toEqual([
    expect.stringMatching(/^最近使用 .*01-03/),
    '2',
    expect.stringMatching(/^最近使用 .*01-01/),
    '4',
  ]);
});

test('it is read when somebody looks, and then only', async () => {
  api.mockResolvedValue({ items: [] });
  followLastUsed();
  pretendHidden(true);
  expect(api).not.toHaveBeenCalled();
  pretendHidden(false);
  expect(api).toHaveBeenCalledOnce();
  // The read has to be over first, or a later call could simply join it and the count would prove
  // nothing.
  await state.deviceGrantActivityRead?.promise;
  element<HTMLDetailsElement>('details').open = false;
  // The page is visible again here, so the closed card alone must hold the request back.
  await refreshDeviceGrantLastUsed();
  expect(api).toHaveBeenCalledOnce();
});
