import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { services } from '../../core/services';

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
      services.notice(connectionErrorText(error), true);
    } finally {
      isComing = false;
    }
  });
}
