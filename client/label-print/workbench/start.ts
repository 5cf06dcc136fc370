import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { recordPrefix } from '../from-editor/records';
import { startImmediatePrint } from '../immediate/start';
import { startJobs } from '../jobs/start';
import { startOutbox } from '../outbox/start';
import { publishLabelDrawing } from '../page-drawing/publish';
import { startPhoneConnection } from '../phone-connection/start';
import { hasPhonePort, listenToPhone } from '../phone-port/calls';
import { startPhonePrinters } from '../phone-printers/start';
import { startPicker } from '../picker/start';
import { startPrinters } from '../printers/start';
import { page } from '../workbench-state/page';
import { forgetOldPrints } from '../workbench-state/stored';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { fillUpperRooms } from '../workbench-state/upper-rooms';
import { adoptContext, followContext, syncLabelPageContext } from './context-watch';
import { leaveLabelPage } from './leaving';
import { followOtherPages } from './other-pages';
import { publishLabelPrinting } from './public';
import { followShowing } from './showing';
import { followTabs } from './tabs';
import { templatesHost } from './template-library';

/** Shelf labels: which products need one, how it looks, and the paper that comes out. */
export function start(): void {
  fillUpperRooms({ adoptContext, loadPage: () => syncLabelPageContext({ force: true }), leaveLabelPage });
  listenToPhone();
  startPhoneConnection();
  if (hasPhonePort()) page.deviceKind = 'bluetooth';
  forgetOldPrints(recordPrefix, ({ state }) => state === 'accepted');
  publishLabelDrawing();
  startImmediatePrint();
  if (isAndroidApp()) startPhonePrinters();
  else startPrinters();
  startPicker();
  startJobs();
  followTabs();
  followOtherPages();
  $('#lpRetry')?.addEventListener('click', () => {
    if (!page.busy) void syncLabelPageContext({ force: true });
  });
  switchLabelPage('print');
  publishLabelPrinting();
  startOutbox();
  // The default template says what is printed, so it has to be there before anything is loaded.
  void areaReady('label-design')
    .catch(() => {})
    .then(() => {
      window.VarnoLabelTemplates?.init(templatesHost);
      followContext();
      followShowing();
    });
}
