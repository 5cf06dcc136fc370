import { $, html, rawHtml, setHtml } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';
import { dressRowsWith } from '../results-window/window';
import { current, readSettings, resultsTable, tableHost } from './current';
import { openSettings, startSettingsDialog } from './dialog';
import { dressHeads } from './heads';
import { dressRows } from './rows';
import { metricFields } from './settings';
import { startSorting } from './sorting';
import { hideTip, startTip } from './tip';
import { abandonDrag, startWidths } from './widths';

function apply(headerOnly = false): void {
  hideTip();
  abandonDrag();
  dressHeads();
  if (!headerOnly) dressRows();
}

/** On the phone beside the choice of the wholesaler, else at the end of the row of filters. */
function addControls(): void {
  const button = document.createElement('button');
  button.id = 'purchaseAnalysisSettingsButton';
  button.className = 'key';
  button.type = 'button';
  button.ariaLabel = '表格设置';
  button.ariaHasPopup = 'dialog';
  setHtml(button, html`${rawHtml(icon('settings', 'small'))}<span>表格设置</span>`);
  button.addEventListener('click', openSettings);
  if (tableHost() === 'phone') $('#resultRunSelect')?.after(button);
  else $('.pa-more')?.append(button);

  const message = document.createElement('span');
  message.className = 'pa-table-message';
  message.role = 'status';
  $('.pa-head')?.append(message);
}

/** In our own programs the user arranges the analysis table; a browser shows it as it is. */
export function startResultsTable(): void {
  const table = resultsTable();
  const [heads, body] = [table?.tHead, table?.tBodies[0]];
  if (!heads || !body || (tableHost() === 'desktop' && !isWindowsFullCatalogMode())) return;
  readSettings();
  addControls();
  startSettingsDialog(apply);
  startWidths(heads);
  startSorting(heads);
  startTip(body);
  dressRowsWith(dressRows);
  // Rows that come and go, not their cells: those are put in order here.
  new MutationObserver(() => apply()).observe(body, { childList: true });
  window.VarnoPurchaseAnalysisSettings = { apply, getMetricFields: () => metricFields(current.settings) };
  apply();
}
