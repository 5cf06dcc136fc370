import type { LabelPrinting } from '../services';
import { page } from '../workbench-state/page';
import { printOnComputer } from './on-computer';
import { printOnPhone } from './on-phone';

/** Prints the label of a product that was just saved, once for each save. */
export const printEditorProduct: LabelPrinting['printEditorProduct'] = async (
  barcode,
  target,
  isCurrent = () => true,
  options = {},
) => {
  const { VarnoImmediateProductPrint: immediate } = window;
  const { saveRequestId } = options;
  // The phone drew it while the product was still being saved.
  if (target === 'bluetooth' && saveRequestId && immediate?.has(saveRequestId)) {
    return immediate.saved({ ...options, saveRequestId });
  }
  page.directPrints += 1;
  try {
    return await (target === 'bluetooth' ? printOnPhone : printOnComputer)(barcode, isCurrent, options);
  } finally {
    page.directPrints -= 1;
  }
};
