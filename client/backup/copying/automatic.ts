/*
 * Brings the phone's copy up to date without being asked. maybeStartAndroidProductBackup judges
 * the occasion, raises a flag and, after a short delay, leaves the work to bringUpToDate, which
 * waits for the user to be idle, probes the server for changes and starts a run only if the copy
 * is behind. Which scopes are behind and when they were probed is held in the shared state; the
 * last check also goes to storage. requireCurrent throws once the copy is no longer the wanted
 * one, which quietly ends the attempt.
 */
import { backupPaths, type ProductFeedProbe } from '../../../contract/backup';
import { holdCurrent } from '../../core/current';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readText, writeText } from '../../core/storage';
import { androidBackupHistoryScope, androidProductBackupResource } from '../phone-copy/resource';
import { readProductBackupStatus } from '../phone-copy/status';
import { waitForAndroidBackupIdle } from './idle';

/** The copy keeps itself up to date while the phone is connected, and makes way for whatever the user does. */

const startDelayMs = 1200;
const betweenProbesMs = 60_000;
const betweenNotesMs = 12 * 3_600_000;
const checkedPrefix = 'varno:product-backup:last-checked:';

const resourceId = (): string => String(androidProductBackupResource()?.id ?? '');
const behind = (): Set<string> => (state.productBackupAutoPending ??= new Set());
const probes = (): Map<string, number> => (state.productBackupProbeTimes ??= new Map());
const checks = (): Map<string, number> => (state.productBackupCheckTimes ??= new Map());

/** When the copy was last found to be up to date, here or before this page was opened; with a time, that is now. */
function androidBackupLastChecked(scope: string, time?: number): number {
  if (time !== undefined) {
    checks().set(scope, time);
    writeText(checkedPrefix + scope, String(time));
  }
  // The later of the two times counts. Text that is missing or no number becomes 0, so the copy
  // passes as never checked.
  return Math.max(Number(readText(checkedPrefix + scope)) || 0, checks().get(scope) ?? 0);
}

/**
 * A time in the future counts as outside, so a clock that was set back can't hold off probes for
 * long. With 60,000 ms, 59 seconds ago is in and 60 seconds ago is out.
 */
const isIn = (time: number, lastMs: number): boolean => time <= Date.now() && Date.now() - time < lastMs;

function mayStart(): boolean {
  const isOpen = !isSunmiHandheldMode() && services.androidCatalogOnline() && !document.hidden;
  return isOpen && !state.productBackupPromise && !state.productBackupAutomaticStarted;
}

async function isBehind(scope: string, requireCurrent: () => void): Promise<boolean> {
  const { cursor = 0, complete } = readProductBackupStatus({ id: resourceId() });
  // The mark stays until a run completes, so a run that broke off is taken up again without
  // another probe.
  if (behind().has(scope)) return true;
  const query = new URLSearchParams({ check: 'true', refresh: 'false', limit: '1', cursor: String(cursor) });
  const { ready, changed } = await services.api<ProductFeedProbe>(`${backupPaths.feed}?${query}`, {
    backgroundRead: true,
    cache: 'no-store',
    preserveDatabaseSessionOnForbidden: true,
  });
  requireCurrent();
  // No probe time is noted here, so the next occasion may ask again without waiting out the
  // minute.
  if (ready !== true) return false;
  // An incomplete copy is behind even when the server reports no change.
  if (changed || !complete) {
    behind().add(scope);
    return true;
  }
  probes().set(scope, Date.now());
  // The note is renewed only after 12 hours, which spares storage a write for each probe: one from
  // 2 hours ago stays, one from 13 hours ago is replaced.
  if (!isIn(androidBackupLastChecked(scope), betweenNotesMs)) androidBackupLastChecked(scope, Date.now());
  return false;
}

/** Fails once the copy is out of reach or belongs to others. */
function holdCopy(): () => void {
  const isSameCopy = holdCurrent(androidBackupHistoryScope, resourceId);
  return () => {
    const isWanted = !isSunmiHandheldMode() && services.androidCatalogOnline() && isSameCopy();
    if (!isWanted) throw new DOMException('备份范围已变化', 'AbortError');
  };
}

async function bringUpToDate(scope: string, requireCurrent: () => void): Promise<void> {
  requireCurrent();
  // Only the end of the catalog's loading matters here, so its failure is swallowed.
  await Promise.resolve(state.androidCatalogPromise).catch(() => {});
  await waitForAndroidBackupIdle(requireCurrent);
  // Another run may have begun during the waits, and the page may have been hidden during the
  // probe, so both are looked at again.
  if (state.productBackupPromise || !(await isBehind(scope, requireCurrent)) || document.hidden) return;
  const result = await services.runAndroidProductBackup({ publishedOnly: true });
  if (!result?.complete) return;
  behind().delete(scope);
  probes().set(scope, Date.now());
  androidBackupLastChecked(scope, Date.now());
}

export function maybeStartAndroidProductBackup(): void {
  const scope = androidBackupHistoryScope();
  if (!scope || !mayStart()) return;
  if (!behind().has(scope) && isIn(probes().get(scope) ?? 0, betweenProbesMs)) return;
  // Raised before the timer is set, so that a second call within the delay is turned away by
  // mayStart. The finally below lowers it on every way out.
  state.productBackupAutomaticStarted = true;
  // Taken before the delay, so that a switch to another copy during it is noticed too.
  const requireCurrent = holdCopy();
  setTimeout(async () => {
    try {
      await bringUpToDate(scope, requireCurrent);
    } catch {
      // The last whole copy stays in use, and the next occasion tries again.
    } finally {
      state.productBackupAutomaticStarted = false;
    }
  }, startDelayMs);
}
