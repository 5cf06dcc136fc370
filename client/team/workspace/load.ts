import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { refreshDeviceGrantLastUsed } from '../devices/last-used';
import type { StaffWorkspaceStore } from '../services';
import { hasCreator } from './add-card';
import { refreshStaffWorkspace } from './check';

/** A phone whose user goes back and forth between its cards needn't ask each time. */
const freshMs = 60_000;

export async function loadStaffWorkspace({
  force = false,
  useStoreHint = true,
} = {}): Promise<StaffWorkspaceStore | undefined> {
  // Opened at once, the page doesn't know yet whose people it may show.
  await state.overviewRead;
  const scope = services.teamPanelScope();
  const verified = state.staffWorkspaceVerifiedStore;
  const isFresh = verified?.scopeKey === scope && Date.now() - verified.checkedAt < freshMs && hasCreator();
  if (isFresh && isAndroidFullCatalogMode() && useStoreHint && !force) return verified;
  void refreshDeviceGrantLastUsed();
  const running = state.staffWorkspaceRead;
  if (running?.scope === scope) return running.promise;
  const promise = readWithCopies(useStoreHint).finally(() => {
    if (state.staffWorkspaceRead?.promise === promise) state.staffWorkspaceRead = null;
  });
  state.staffWorkspaceRead = { scope, promise };
  return promise;
}

/** What the phone has kept is shown first, so whoever keeps it must be there. */
async function readWithCopies(useStoreHint: boolean): Promise<StaffWorkspaceStore | undefined> {
  await areaReady('roster-copy').catch(() => {});
  return refreshStaffWorkspace({ useStoreHint });
}
