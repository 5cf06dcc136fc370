import { staffPaths } from '../../../contract/staff-page';
import { startWithPage } from '../../core/later-areas';
import { provide, services } from '../../core/services';
import { start as startLabelDesign } from '../../label-design/start';
import { startWorkbench } from '../../label-print/workbench/workbench';
import type { EmployeeLabels } from '../../team/services';
import { runReported } from './message';
import { scanWithCamera } from './products/camera';
import { staff, staffRequest } from './session';
import { labelsKey, showStaffView } from './views';

/** Printing labels runs here as on the main page; only its questions take another way. */

const labels: EmployeeLabels = {
  context: () => ({
    logged_in: staff.operator !== null,
    epoch: staff.epoch,
    operator: staff.operator ?? '',
    device: staff.device ?? '',
    store: staff.store ?? '',
  }),
  api: (operation, payload, resource_id) => staffRequest(staffPaths.labels, { operation, payload, resource_id }),
};

export function publishStaffLabels(): void {
  window.VarnoEmployeeLabels = labels;
}

interface LabelScan {
  onCodes(codes: readonly string[], frame: { isCurrent(): boolean }): unknown;
  onClose(): void;
}

/** What printing looks for on the main page's bridge. */
const bridge = {
  notice: (...details: Parameters<typeof services.notice>) => services.notice(...details),
  closeProductScanner: () => window.VarnoEmployeeScanner?.stop(),
  scanLabelBarcode: ({ onCodes, onClose }: LabelScan) =>
    scanWithCamera((code) => onCodes([code], { isCurrent: () => true }), onClose),
};

let isStarted = false;

export function startLabelPrinting(): void {
  if (isStarted) return;
  isStarted = true;
  Object.assign(window, { LumatraAppBridge: bridge });
  // Nothing is edited here whose label could wait for its save.
  provide({ productSaveQueueContext: () => null });
  startWithPage('label-design', startLabelDesign);
  startWithPage('labels', startWorkbench);
}

/** With a product it joins the list, chosen. */
export function openLabels(barcode = ''): Promise<void> {
  return runReported(async () => {
    showStaffView('labels', labelsKey());
    await window.VarnoLabelPrinting?.open();
    if (barcode) window.VarnoLabelPrinting?.takeScan(barcode);
  });
}
