/*
 * Reads the last-used times of the shown grants and writes newer ones into the grant records and
 * their lines on the page. Opening the card or a change in the page's visibility starts a refresh,
 * which goes ahead only while the card can be seen. The read under way is kept in the shared state
 * with its data and scope, so that equal calls join it. An answer is used only if card, data and
 * scope are still the ones it was asked for.
 */
import { csrfCookie } from '../../../contract/core';
import { type DatabaseAccessData, type DeviceGrantRecord, databasePaths } from '../../../contract/database';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { cookieValue } from '../../core/sessions/cookie-value';
import { state } from '../../core/state';
import { preciseTime } from '../../ui/dates/time-format';

/** When each device of the database's other accounts was last there, kept up to date while the owner looks at it. */

type Activity = Pick<DeviceGrantRecord, 'id' | 'resource_id' | 'device_id' | 'last_used_at'>;

const grantCard = (): HTMLDetailsElement | null => $('#storeStaffAccessCard');
const isVisible = (): boolean =>
  !document.hidden && grantCard()?.open === true && grantCard()?.checkVisibility() === true;

/**
 * Account, session cookie and selected database together. A change in one of them makes an earlier
 * answer outdated.
 */
const presentScope = (): string =>
  JSON.stringify([
    String(currentUser()?.id ?? ''),
    cookieValue(csrfCookie),
    String(services.selectedDatabaseResource(state.databaseAccess)?.id ?? ''),
  ]);

export async function refreshDeviceGrantLastUsed(): Promise<void> {
  const data = state.databaseAccess;
  if (!isVisible() || !data?.grants) return;
  const scope = presentScope();
  const running = state.deviceGrantActivityRead;
  // Joined only for the same data object and scope; after a new reading of the grants, a read of
  // its own is started.
  if (running?.data === data && running.scope === scope) return running.promise;
  const promise = readLastUsed(data, scope).finally(() => {
    // A newer read may have taken the place meanwhile, and an older one that ends late must not
    // clear it. The callback runs only after promise has been assigned and stored below.
    if (state.deviceGrantActivityRead?.promise === promise) state.deviceGrantActivityRead = null;
  });
  state.deviceGrantActivityRead = { data, scope, promise };
  return promise;
}

async function readLastUsed(data: DatabaseAccessData, scope: string): Promise<void> {
  const isCurrent = (): boolean => isVisible() && state.databaseAccess === data && scope === presentScope();
  try {
    const { items } = await services.api<{ items: Activity[] }>(databasePaths.grants, {
      connectionDetection: true,
      cache: 'no-store',
    });
    if (!isCurrent()) return;
    if (!Array.isArray(items)) throw new Error('没有读到设备的最近使用时间，请稍后再试。');
    // Keyed by text, so an id matches whether it came as a number or a string.
    const activities = new Map(items.map((activity) => [String(activity.id), activity]));
    for (const grant of data.grants) {
      const time = newerUse(grant, activities.get(String(grant.id)));
      if (time) showLastUsed(grant, time);
    }
  } catch (error) {
    // A failure is shown only to somebody still looking at the same data; otherwise it is dropped.
    if (isCurrent()) showFailure(error);
  }
}

/** Null when the device wasn't there since, or the answer speaks of another one. */
function newerUse(
  grant: Pick<DeviceGrantRecord, 'resource_id' | 'device_id' | 'last_used_at'>,
  activity: Activity | undefined,
): string | null {
  const isSame = String(activity?.resource_id) === String(grant.resource_id) && activity?.device_id === grant.device_id;
  const time = isSame ? activity?.last_used_at : null;
  if (!time || Number.isNaN(Date.parse(time))) return null;
  // A grant never used before has no time, so Date.parse of the empty string gives NaN, the
  // comparison is false and the new time is taken. With January 2 on record, January 1 gives null
  // and January 3 is returned.
  return Date.parse(time) < Date.parse(grant.last_used_at ?? '') ? null : time;
}

function showLastUsed(grant: DeviceGrantRecord, time: string): void {
  // Kept on the record too, so the next answer is compared with this time and not with the one
  // first loaded.
  grant.last_used_at = time;
  for (const line of document.querySelectorAll<HTMLElement>('[data-device-grant-last-used]')) {
    if (line.dataset.deviceGrantLastUsed === String(grant.id)) line.textContent = `最近使用 ${preciseTime(time, '')}`;
  }
}

export function followLastUsed(): void {
  grantCard()?.addEventListener('toggle', ({ target }) => {
    if (target === grantCard()) void refreshDeviceGrantLastUsed();
  });
  // Fires on hiding as well as on showing; when the page is hidden, the visibility check ends the
  // call before a request is made.
  document.addEventListener('visibilitychange', () => void refreshDeviceGrantLastUsed());
}
