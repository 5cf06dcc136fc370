/*
 * Offers this folder's functions to the rest of the program through `provide` and binds two
 * buttons to them.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { forgetReconcileResults, renderReconcileView } from './comparison-view';
import { closeMiniWindow, openMiniWindow, updateMiniWindow } from './small-window';
import { syncOfficialRecords } from './sync';

/** What goes beyond looking at the payments that were read. */
export function startAccount(): void {
  provide({
    syncOfficialRecords,
    renderReconcileView,
    forgetReconcileResults,
    updateMiniWindow,
    closeMiniWindow,
  });
  // Wrapped so that the click event doesn't arrive as `byHand`, whose default of true brings the
  // notices.
  $('#mpRefresh')?.addEventListener('click', () => void syncOfficialRecords());
  $('#mpMiniWindow')?.addEventListener('click', openMiniWindow);
}
