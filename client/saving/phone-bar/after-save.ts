import { isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import type { AndroidProductActions } from '../services';
import { messageOf } from './connection';

/** The save stays done whatever becomes of its label. */
export const complete: AndroidProductActions['complete'] = async (
  { target, continueScanning },
  barcode,
  isCurrent = () => true,
  saved = {},
) => {
  if (!isCurrent()) return;
  // What came out while the product was being saved isn't printed again.
  const isPrinted = window.VarnoImmediateProductPrint?.has(saved.saveRequestId ?? '');
  if (target === 'bluetooth' && !isPrinted) {
    try {
      const { VarnoLabelPrinting: printing } = window;
      if (!printing) throw new Error('打印设置尚未载入');
      await printing.printEditorProduct(String(barcode), target, isCurrent, saved);
    } catch (error) {
      services.notice(`商品已保存，价签没有打印：${messageOf(error, '请到打印里补打')}`, true);
    }
  }
  if (continueScanning && isCurrent() && !isSunmiHandheldMode()) services.reopenScannerAfterDeferredSave();
};
