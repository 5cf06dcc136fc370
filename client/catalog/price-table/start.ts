import { priceTableFiles } from '../../../contract/catalog';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { parseNumber } from '../price-table-list/numbers';
import { work } from '../price-table-list/work';
import { saveImport } from './commit';
import { refreshControls, scopeStands } from './controls';
import { startEditing } from './editing';
import { previewImport, previewWithoutJumps } from './preview';
import { clearFile, readChosenSheet, readFile, takeFile } from './reading';

function activate(): void {
  scopeStands();
  work.previewScope = inquiry.contextKey();
}

function startFileChoice(): void {
  const file = $<HTMLInputElement>('#ptiFile');
  if (!file) return;
  file.accept = priceTableFiles;
  // A list that was mended in between can be chosen again.
  file.addEventListener('click', () => {
    file.value = '';
  });
  file.addEventListener('change', () => {
    const [chosen] = file.files ?? [];
    if (chosen) takeFile(chosen);
  });
}

/** A supplier's list becomes the shop's prices: say what each column is, look at what changes, save once. */
export function start(): void {
  window.LumatraPriceTableImport = { activate, parseNumber };
  startFileChoice();
  $('#ptiRead')?.addEventListener('click', () => void readFile());
  $('#ptiClear')?.addEventListener('click', clearFile);
  $('#ptiSheet')?.addEventListener('change', () => void readChosenSheet());
  $('#ptiPreview')?.addEventListener('click', () => void previewImport());
  $('#ptiSkipJumps')?.addEventListener('click', () => void previewWithoutJumps());
  $('#ptiSave')?.addEventListener('click', () => void saveImport());
  for (const id of ['#ptiConfirm', '#ptiJump', '#ptiReading', '#ptiBelow', '#ptiNegative'])
    $(id)?.addEventListener('change', refreshControls);
  startEditing();
  // A page that was loaded anew no longer knows which save to send again, and a second import would add its stock twice.
  window.addEventListener('beforeunload', (event) => {
    if (work.isCommitting || work.isUncertain) event.preventDefault();
  });
  refreshControls();
}
