import { isAndroidApp } from '../../core/host/mode';
import { defaultProfile } from '../workbench-printer/default-printer';
import { page } from '../workbench-state/page';

function hasDefaultPrinter(): boolean {
  try {
    return defaultProfile() !== null;
  } catch {
    // What is kept of it can't be read: the user chooses another one.
    return false;
  }
}

export const hasOwnTemplate = (): boolean =>
  page.temporaryTemplate || Boolean(window.VarnoLabelTemplates?.getDefault());

/** On a phone where printer and template are settled, one press prints. */
export const isDirectPrintMode = (): boolean =>
  isAndroidApp() && !page.temporaryTemplate && hasOwnTemplate() && hasDefaultPrinter();
