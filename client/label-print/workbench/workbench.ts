import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { provide, type Services } from '../../core/services';
import { recordPrefix } from '../from-editor/records';
import { startJobs } from '../jobs/start';
import { publishLabelDrawing } from '../page-drawing/publish';
import { startPhoneConnection } from '../phone-connection/start';
import { hasPhonePort, listenToPhone } from '../phone-port/calls';
import { startPhonePrinters } from '../phone-printers/start';
import { startPicker } from '../picker/start';
import { startPrinters } from '../printers/start';
import { page } from '../workbench-state/page';
import { forgetOldPrints } from '../workbench-state/stored';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { adoptContext, followContext, loadLabelPage, syncLabelPageContext } from './context-watch';
import { leaveLabelPage } from './leaving';
import { publishLabelPrinting } from './public';
import { followShowing } from './showing';
import { followTabs } from './tabs';
import { templatesHost } from './template-library';

/** Nothing to do for rooms that start after those that call them, nor for what phones alone have. */
const nobodyYet: Partial<Services> = {
  updateLabelControls() {},
  clearLabelPreview() {},
  renderLabelBatch() {},
  renderLabelJob() {},
  renderLabelProducts() {},
  stopWatchingPrinter() {},
  openPhoneLabelPreview() {},
  closePhoneLabelPreview() {},
  resumeLabelJob() {},
  followLabelStatus() {},
};

/** The page that prints, wherever its markup stands: on the main page or on the staff's own. */
export function startWorkbench(): void {
  provide({ ...nobodyYet, adoptLabelContext: adoptContext, loadLabelPage, leaveLabelPage });
  listenToPhone();
  startPhoneConnection();
  if (hasPhonePort()) page.deviceKind = 'bluetooth';
  forgetOldPrints(recordPrefix, ({ state }) => state === 'accepted');
  publishLabelDrawing();
  if (isAndroidApp()) startPhonePrinters();
  else startPrinters();
  startPicker();
  startJobs();
  followTabs();
  $('#lpRetry')?.addEventListener('click', () => {
    if (!page.busy) void syncLabelPageContext({ force: true });
  });
  switchLabelPage('print');
  publishLabelPrinting();
  // The default template says what is printed, so it has to be there before anything is loaded.
  void areaReady('label-design')
    .catch(() => {})
    .then(() => {
      window.VarnoLabelTemplates?.init(templatesHost);
      followContext();
      followShowing();
    });
}
