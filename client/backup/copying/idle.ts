import { $ } from '../../core/dom';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { state } from '../../core/state';

const lookAgainMs = 400;

function isSearchShown(): boolean {
  const ring = $('#inquirySearchProgress');
  return Boolean(ring && !ring.hidden && !ring.classList.contains('hidden'));
}

/** The user edits, saves or searches: nothing may hold that up. */
function androidBackupForegroundBusy(): boolean {
  return (
    isEditorOpen() || (state.androidLanRecoveryWrites ?? 0) > 0 || state.marketSearchLoading === true || isSearchShown()
  );
}

/** Settles once the user does nothing that copying could disturb; fails when nobody wants the copy any more. */
export async function waitForAndroidBackupIdle(requireCurrent: () => void, signal?: AbortSignal): Promise<void> {
  for (;;) {
    requireCurrent();
    if (document.hidden || signal?.aborted) throw new DOMException('备份已暂停', 'AbortError');
    if (!androidBackupForegroundBusy()) return;
    await new Promise((resolve) => setTimeout(resolve, lookAgainMs));
  }
}
