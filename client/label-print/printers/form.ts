import { setOptionalTextContent } from '../../core/dom';
import { clearMarks, formTexts, refuseProblem, requireOutput, textIn } from '../printers-form/form';
import { problemIn } from '../printers-form/form-checks';
import type { FormWays } from '../printers-form/form-ways';
import { fillPrinterForm } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';

/** What most printers of labels are set to; only the size is asked. */
const usual = { lpMargin: 1, lpGap: 2, lpDpi: 203, lpOrientation: 'portrait', lpDetection: 'gap' };

/** A4 is for sheets of labels, which only templates have. */
const [longestLabelMm, longestSheetMm] = [210, 297];

/** For a printer of one of the shop's computers. */
export const computerForm: FormWays = {
  fillEmptyFields() {
    fillPrinterForm(Object.fromEntries(Object.entries(usual).filter(([id]) => !textIn(id))));
  },
  show() {
    const target = page.targets.find(({ id }) => id === textIn('lpTarget'));
    setOptionalTextContent('lpDeviceName', textIn('lpQueue') || '打印机');
    setOptionalTextContent('lpDevicePlace', target?.name ?? '');
  },
  check() {
    clearMarks();
    requireOutput();
    refuseProblem(problemIn(formTexts(), page.designLayout ? longestSheetMm : longestLabelMm));
  },
};
