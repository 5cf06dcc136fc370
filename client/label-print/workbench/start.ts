import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { startJobs } from '../jobs/start';
import { publishLabelDrawing } from '../page-drawing/publish';
import { startPicker } from '../picker/start';
import { startPrinters } from '../printers/start';
import { page } from '../workbench-state/page';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { followContext, syncLabelPageContext } from './context-watch';
import { followOtherPages } from './other-pages';
import { publishLabelPrinting } from './public';
import { followShowing } from './showing';
import { followTabs } from './tabs';
import { templatesHost } from './template-library';

/** Shelf labels: which products need one, how it looks, and the paper that comes out. */
export function start(): void {
  // The phone prints by itself and has a page of its own.
  if (isAndroidApp()) {
    $('#labelPrint')?.remove();
    return;
  }
  publishLabelDrawing();
  startPrinters();
  startPicker();
  startJobs();
  followTabs();
  followOtherPages();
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
