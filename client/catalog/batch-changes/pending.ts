import { $ } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { showFailure } from '../../core/requests/show-failure';

/** The inquiry's key for changing many products; a press that comes before the area waits for it. */
export function provideBatchChangesPending(): void {
  let isComing = false;
  $('#batchRetailEditMode')?.addEventListener('click', async () => {
    // A second press would close what the first one opens.
    if (isComing) return;
    isComing = true;
    try {
      await areaReady('batch-changes');
      window.VarnoBatchPriceWorkspace?.open();
    } catch (error) {
      showFailure(error);
    } finally {
      isComing = false;
    }
  });
}
