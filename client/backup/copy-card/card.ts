/*
 * Draws the phone's backup card from the shared state and from what the phone's bridge reports.
 * `renderAndroidProductBackup` is the way in: it finds the database and the run that belongs to
 * it, then draws progress, button, time and status line. The phone's last count is kept in `state`
 * together with the key it was made for, so that drawing often stays cheap. A status or count that
 * can't be read leaves a plainer card and doesn't stop the drawing.
 */
import { $, html, setHtml } from '../../core/dom';
import type { ProductBackupStatus } from '../../core/host/bridges';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';
import { deviceTime } from '../../ui/dates/values';
import { count } from '../../ui/numbers/amounts';
import type { ProductBackupReport } from '../copying/services';
import { androidProductBackupResource } from '../phone-copy/resource';
import {
  androidProductBackupDiagnosticKey,
  readAndroidProductBackupDiagnostics,
  readProductBackupStatus,
} from '../phone-copy/status';
import { renderAndroidBackupHistory } from './history';
import { preparePhoneCard } from './layout';
import { progressView } from './progress';

const never = '尚无';
const noCopy = '这部手机还没有商品备份';
/**
 * The empty key is for a button with no outcome to tell, which is also what a missing result is
 * turned into.
 */
const keyTexts = { success: '已备份', failed: '没有备份成功', '': '立即备份' };

function setText(selector: string, text: string): void {
  $(selector)?.replaceChildren(text);
}

/** The run that the card is about; another database's or account's isn't. */
function shownRun(resource: ProjectedDatabaseResource | null): ProductBackupReport | null {
  // Ids are compared as text, so a resource with the id 7 matches a run that carries '7'.
  const run = state.productBackupRun;
  return run && run.resourceId === String(resource?.id ?? '') && run.scope === presentPlace() ? run : null;
}

function drawProgress(run: ProductBackupReport | null): void {
  const area = $('#androidProductBackupProgress');
  const isShown = run !== null && run.state !== 'complete';
  area?.classList.toggle('hidden', !isShown);
  if (!area || !isShown) return;
  area.dataset.state = run.state;
  const view = progressView(run, isAndroidFullCatalogMode());
  const isFailed = run.state === 'failed';
  const bar = $<HTMLProgressElement>('#androidProductBackupProgressBar');
  // An unknown percentage makes the bar indeterminate while the run goes on. After a failure the
  // bar gets a number instead, 0 if none is known, so that it stops moving.
  if (view.percent === null && !isFailed) bar?.removeAttribute('value');
  else if (bar) bar.value = view.percent ?? 0;
  setText('#androidProductBackupProgressPercent', view.percent === null || isFailed ? '' : `${view.percent}%`);
  setText('#androidProductBackupProgressLabel', view.label);
  setText('#androidProductBackupProgressCount', view.count);
  const counted = $('#androidProductBackupProgressCount');
  if (counted) counted.title = view.countTitle;
}

/**
 * An outcome disables the button too, so it can't be pressed again until the result is cleared
 * from `state` and the card is drawn once more. A running backup takes precedence over an outcome
 * in both text and classes.
 */
function drawKey(isRunning: boolean, resource: ProjectedDatabaseResource | null): void {
  const key = $<HTMLButtonElement>('#androidProductBackupNow');
  const outcome = state.androidProductBackupButtonResult ?? '';
  if (!key) return;
  key.disabled = !resource || isRunning || outcome !== '';
  key.textContent = isRunning ? '正在备份…' : keyTexts[outcome];
  key.classList.toggle('is-success', !isRunning && outcome === 'success');
  key.classList.toggle('is-failed', !isRunning && outcome === 'failed');
}

function timeOf({ complete, last_success }: Partial<ProductBackupStatus>): string {
  // An incomplete copy, a missing time and an unreadable one all end as an invalid date, and so as
  // '尚无'.
  const time = new Date(complete && last_success ? last_success : Number.NaN);
  return Number.isNaN(time.getTime()) ? never : deviceTime(time).replace('T', ' ');
}

/** The phone counts its whole copy for this: only once for each state, and only while somebody sees it. */
function agreementText(resource: ProjectedDatabaseResource, status: Partial<ProductBackupStatus>): string {
  if (!status.ready || !window.VarnoAndroid?.getProductBackupDiagnostics) return '';
  const key = androidProductBackupDiagnosticKey(resource, status);
  const isSeen = !document.hidden && !$('#posProductEditor[open]') && $('#androidProductBackupCard')?.checkVisibility();
  if (isSeen && state.shownProductBackupDiagnostics?.key !== key) {
    try {
      // A count with an error isn't kept. Its key then still differs, and the next draw that
      // somebody sees asks the phone again.
      const read = readAndroidProductBackupDiagnostics(resource, status);
      if (!read.error) state.shownProductBackupDiagnostics = { ...read, key };
    } catch {
      // The card does without what the phone can't count.
    }
  }
  const shown = state.shownProductBackupDiagnostics;
  // A count made for another state of the copy says nothing about this one, so no agreement is
  // claimed either way.
  if (shown?.key !== key) return '';
  // With 1199 held and 1200 expected the note is ' · 核对不一致 1.199/1.200'.
  const [held, expected] = [Number(shown.item_count), Number(status.item_count)];
  return held === expected ? ' · 核对一致' : ` · 核对不一致 ${count(held)}/${count(expected)}`;
}

function drawStatus(resource: ProjectedDatabaseResource, status: Partial<ProductBackupStatus>): void {
  const line = $('#androidProductBackupStatus');
  if (!status.complete) {
    // A request cursor above 0 tells a copy that was begun from none at all.
    const isBegun = Number(status.request_cursor) > 0;
    line?.replaceChildren(isBegun ? '商品还没有备份完' : noCopy);
    return;
  }
  const products = `${count(Number(status.item_count))} 种商品`;
  const note = agreementText(resource, status);
  // The full catalogue sets the note apart in its own element, so the leading ' · ' is cut off
  // there; elsewhere it joins the two parts of one text.
  if (!isAndroidFullCatalogMode()) line?.replaceChildren(products + note);
  else setHtml(line, html`<b>${products}</b>${note && html`<small>${note.replace(/^ · /, '')}</small>`}`);
}

/**
 * No database and a status that throws both give null, which the caller shows as no copy.
 */
function statusOf(resource: ProjectedDatabaseResource | null): Partial<ProductBackupStatus> | null {
  try {
    return resource && readProductBackupStatus(resource);
  } catch {
    return null;
  }
}

export function renderAndroidProductBackup(): void {
  services.prepareAndroidDatabaseCards();
  preparePhoneCard();
  // Drawn before the check for the bridge method, so the history is brought up to date even where
  // the card itself gets hidden.
  renderAndroidBackupHistory();
  const card = $('#androidProductBackupCard');
  const hasCopy = Boolean(window.VarnoAndroid?.getProductBackupStatus);
  card?.classList.toggle('hidden', !hasCopy);
  if (!card || !hasCopy) return;
  const resource = androidProductBackupResource();
  const run = shownRun(resource);
  drawProgress(run);
  drawKey(run?.state === 'running', resource);
  const status = statusOf(resource);
  setText('#androidProductBackupTime', status ? timeOf(status) : never);
  if (resource && status) drawStatus(resource, status);
  else setText('#androidProductBackupStatus', noCopy);
}
