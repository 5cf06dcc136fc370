/*
 * Draws the calculator's table as pictures, shows them in a preview and saves the pages one by
 * one, to the phone's gallery through the app or as downloads. One job at a time is held here, and
 * each step after a wait checks that it is still the present one. Every try at a page gets a new
 * id; `complete` takes the outcome with that id, frees the job for the next page and, when all are
 * being saved, sets a timer for it. Closing the preview ends the job.
 */
import { setWorking } from '../../ui/working-button';
import { render, snapshot } from '../picture/render';
import { download, pictureForPhone } from './handing-over';
import { type ExportJob, isBusy, nextUnsaved } from './job';
import { exportName, galleryTimeOf, newOperationId, pageFileName } from './names';
import { Preview } from './preview';

interface Outcome {
  id: string;
  status: 'saved' | 'cancelled' | 'download' | 'error';
  error?: string;
}

const failureText = '导出失败，请重试';
/** The gallery sorts by whole seconds, and its messages can be read. */
const betweenPagesMs = 1100;

/** One at a time, with its preview. */
let job: ExportJob | null = null;
/**
 * Null until the preview has opened; by this `complete` tells a failed drawing from a failed save.
 */
let preview: Preview | null = null;
let controls: { button: HTMLButtonElement; status: HTMLElement } | null = null;

export function bindExport(button: HTMLButtonElement, status: HTMLElement): void {
  controls = { button, status };
  button.addEventListener('click', () => void exportPictures());
}

async function exportPictures(): Promise<void> {
  if (job) return;
  const started: ExportJob = {
    id: newOperationId(),
    time: new Date(),
    pages: [],
    saved: new Set(),
    savingPage: null,
    isSavingAll: false,
  };
  job = started;
  showWorking(true);
  showStatus('正在生成分页图片…');
  try {
    // Stands before the first `await`, so a table that can't be exported is reported within the
    // click itself.
    const content = snapshot();
    await drawn();
    started.pages = (await render(content)).pages;
    // The job may have ended during the drawing; its pages then open no preview.
    if (job !== started) return;
    const opening = new Preview(started, { save: (index) => void savePage(started, index), saveAll, closed });
    if (!(await opening.open(() => job === started))) return;
    preview = opening;
    showStatus(`图片已生成，共 ${started.pages.length} 页，请先预览，再确认保存`);
  } catch (error) {
    complete({ id: started.id, status: 'error', error: messageOf(error) });
  }
}

/** The user sees that the work has begun before it takes the page. */
const drawn = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

/**
 * An error with an empty message gets the general text too.
 */
const messageOf = (error: unknown): string => (error instanceof Error && error.message) || failureText;

function showStatus(text: string): void {
  if (controls) controls.status.textContent = text;
}

function showWorking(isWorking: boolean): void {
  if (!controls) return;
  setWorking(controls.button, isWorking);
  controls.button.textContent = isWorking ? '导出中' : '导出';
}

async function savePage(current: ExportJob, index: number): Promise<void> {
  const page = current.pages[index];
  // One page at a time, and none twice: a second press, or a page that is already saved, does
  // nothing.
  if (job !== current || current.savingPage !== null || current.saved.has(index) || !page) return;
  const id = newOperationId();
  const fileName = pageFileName(exportName(current.time), index, current.pages.length);
  // From here on, answers to earlier tries no longer match and are dropped by `complete`.
  current.id = id;
  current.savingPage = index;
  preview?.refresh();
  const text = `正在保存第 ${index + 1} / ${current.pages.length} 页…`;
  preview?.say(text);
  try {
    if (window.VarnoAndroid) {
      const picture = await pictureForPhone(window.VarnoAndroid, page);
      // While the picture was made the preview may have been closed; nothing is then sent to the
      // phone.
      if (job !== current || current.id !== id) return;
      showStatus(text);
      const time = galleryTimeOf(current.time.getTime(), index);
      window.VarnoAndroid.saveCalculatorJpegToGallery?.(picture, fileName, id, time);
    } else {
      download(page, fileName);
      // The browser doesn't tell whether the file was kept, so the page isn't counted as saved and
      // can be taken again.
      complete({ id, status: 'download' });
      showStatus('JPEG 图片已生成，请在保存窗口中保存');
    }
  } catch (error) {
    complete({ id, status: 'error', error: messageOf(error) });
  }
}

/** Page after page, until one isn't saved. */
function saveAll(): void {
  if (!job || isBusy(job) || nextUnsaved(job) === undefined) return;
  job.isSavingAll = true;
  saveNext(job);
}

function saveNext(current: ExportJob): void {
  const index = nextUnsaved(current);
  // Looks at `isSavingAll` again because the timer may fire after the preview was closed, which
  // clears it on this job.
  if (current.isSavingAll && index !== undefined) void savePage(current, index);
}

/** How a try at saving has ended: for the phone's gallery, the app tells it. */
export function complete({ id, status, error }: Outcome): void {
  if (!job || id !== job.id) return;
  // Without a preview the export itself has failed, so the whole job ends and the reason goes
  // below the export key.
  if (!preview) {
    end();
    showStatus(status === 'saved' ? 'JPEG 图片已保存' : error || failureText);
    return;
  }
  const { savingPage, saved, pages } = job;
  // The try has already been answered; a second answer changes nothing.
  if (savingPage === null) return;
  job.savingPage = null;
  if (status === 'saved') saved.add(savingPage);
  // Worked out before `isSavingAll` is cleared, on which it depends. With 3 pages, the third
  // "saved" in a run gives the text for all of them, while pages saved singly get their own.
  const areAllSaved = job.isSavingAll && saved.size === pages.length;
  if (status !== 'saved' || areAllSaved) job.isSavingAll = false;
  preview.refresh();
  if (areAllSaved) preview.say(`全部 ${pages.length} 页已保存到相册`, status);
  else preview.say(outcomeText(status, `${savingPage + 1} / ${pages.length}`, error), status);
  if (job.isSavingAll) setTimeout(saveNext, betweenPagesMs, job);
}

function outcomeText(status: Outcome['status'], page: string, error?: string): string {
  if (status === 'saved') return `第 ${page} 页已保存到相册`;
  if (status === 'cancelled') return '已取消本页保存，可以重新保存';
  return status === 'download' ? '图片已交给浏览器下载' : error || failureText;
}

/** The preview was closed, whatever still runs. */
function closed(): void {
  if (!job) return;
  job.isSavingAll = false;
  // The phone is told before `end` drops the job, and with it the id of the try.
  if (job.savingPage !== null) cancelOnPhone(job.id);
  end();
  showStatus('');
  controls?.button.focus({ preventScroll: true });
}

function cancelOnPhone(id: string): void {
  try {
    window.VarnoAndroid?.cancelCalculatorJpeg?.(id);
  } catch {
    // Whatever it answers now comes too late anyway
  }
}

function end(): void {
  // Goes first, so that `closed` returns at once should removing the preview call it.
  job = null;
  preview?.remove();
  preview = null;
  showWorking(false);
}
