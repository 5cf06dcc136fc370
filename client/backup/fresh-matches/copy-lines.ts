import { $ } from '../../core/dom';
import { isAndroidOfflineProductLookup } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { count } from '../../ui/numbers/amounts';

/** The lines above the phone's list: how old it is, or how much was found. */

/** An empty text hides the line. */
export function showLine(selector: string, text: string): void {
  const line = $(selector);
  line?.replaceChildren(text);
  line?.classList.toggle('hidden', text === '');
}

/** The copy is shown until the connected database has sent its products. */
function isPreviewShown(): boolean {
  const mode = state.databaseConnection?.mode;
  return state.androidCatalogPreview === true && (mode === 'lan' || mode === 'remote');
}

export function showCopyLines(): void {
  // It says which product was not found, and offers to create it.
  if (services.hasActiveAndroidMissingProductPrompt()) return;
  showLine(
    '#inquiryBackupTime',
    isPreviewShown() ? `手机备份 ${displayInquiryUpdateDate(state.androidCatalogBackupTime)}` : '',
  );
  const isNarrowed = state.marketSearchQuery !== '' || state.marketPrimaryCategory !== null;
  const isCounted = isAndroidOfflineProductLookup() && isNarrowed;
  showLine('#globalSearchStatus', isCounted ? `找到 ${count(state.marketSearchRows.length)} 件商品` : '');
}
