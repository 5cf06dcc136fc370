/*
 * Keeps at most one running query per report and shows it on a spinner, a button or a chart.
 * begin() compares a signature of details, scope and fields: an equal one gets the promise that is
 * already there, a different one takes the place in the map. end() settles the promise and, if the
 * query still holds its place, frees it and hides the busy sign. The stored fields also tell a
 * repeated press from one with changed filters.
 */
import { $ } from '../../core/dom';
import type { ReportKind, ReportQuery, ReportQueryHandle } from '../published';
import { showButtonBusy, showChartBusy, showSpinner } from './busy-control';

interface Report {
  readonly panel: string;
  readonly button?: string;
  readonly results: readonly string[];
}

const reports: Readonly<Record<ReportKind, Report>> = {
  documents: {
    panel: 'salesDocuments',
    button: 'querySalesDocuments',
    results: ['salesDocumentsStats', 'salesDocumentsBody', 'salesDailyTrend'],
  },
  details: {
    panel: 'salesDetails',
    button: 'salesDetailsSearchButton',
    results: ['salesDetailsStats', 'salesDetailCards', 'salesDetailsBody'],
  },
  categories: { panel: 'salesCategories', results: ['salesCategoriesStats', 'salesCategoryChart'] },
  tax: { panel: 'taxInvoices', button: 'queryTaxInvoices', results: ['outboundTaxTotals', 'taxComparisonTotals'] },
};
const receiptResults = ['salesDetailCards', 'receiptProductCards', 'salesDetailsBody'];

interface RunningQuery {
  readonly signature: string;
  readonly fields: string;
  readonly promise: Promise<void>;
  end(): void;
}

const running = new Map<ReportKind, RunningQuery>();

const buttonOf = ({ button }: Report): HTMLButtonElement | null => (button ? $<HTMLButtonElement>(`#${button}`) : null);

/** What the user has typed and chosen in a report. */
function fieldsOf({ panel }: Report): string {
  const fields = document.querySelectorAll<HTMLInputElement | HTMLSelectElement>(`#${panel} input, #${panel} select`);
  return JSON.stringify([...fields].map((field) => [field.id, field.value, 'checked' in field && field.checked]));
}

/** How the report shows that it is being read; null when it has nothing for it. */
function busyControl(kind: ReportKind): (() => () => void) | null {
  if (kind === 'categories') {
    const chart = $('#salesCategoriesStats');
    return chart && (() => showChartBusy(chart));
  }
  const spinner =
    kind === 'documents'
      ? $('#salesDocumentsSearchSpinner')
      : kind === 'details' && (window.VarnoSalesSearchProgress?.spinner() ?? null);
  // Documents and details fall back to their button when the page has no ring; tax goes straight
  // to it.
  if (spinner) return () => showSpinner(spinner);
  const button = buttonOf(reports[kind]);
  return button && (() => showButtonBusy(button));
}

function begin(kind: ReportKind, details: readonly unknown[] = [], scope = ''): ReportQueryHandle | null {
  const show = busyControl(kind);
  if (!show) return null;
  const fields = fieldsOf(reports[kind]);
  // begin('tax', ['2026-03']) and begin('tax', ['2026-04']) differ in the details; a filter typed
  // in since then changes the fields.
  const signature = JSON.stringify([details, scope, fields]);
  const present = running.get(kind);
  if (present?.signature === signature) return { duplicate: true, promise: present.promise };

  let resolve = (): void => {};
  const promise = new Promise<void>((done) => {
    resolve = done;
  });
  const hide = show();
  const isCurrent = (): boolean => running.get(kind) === query;
  const end = (): void => {
    // Comes before the check: whoever waits on the promise of a replaced query would otherwise
    // wait for ever.
    resolve();
    // A replaced query leaves the map and the busy sign to the one that took its place.
    if (!isCurrent()) return;
    running.delete(kind);
    hide();
  };
  const query: RunningQuery = { signature, fields, promise, end };
  running.set(kind, query);
  return { duplicate: false, promise, isCurrent, end };
}

const fade = 'report-result-fade';

function reveal(kind: ReportKind, isReceipt = false): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  const results = kind === 'documents' ? ['salesDocumentsBody'] : isReceipt ? receiptResults : reports[kind].results;
  for (const id of results) {
    const result = document.getElementById(id);
    if (!result?.checkVisibility()) continue;
    // A fade still going from an earlier reveal would otherwise overlap the new one.
    for (const animation of result.getAnimations()) if (animation.id === fade) animation.cancel();
    result.animate([{ opacity: 0 }, { opacity: 1 }], { id: fade, duration: 200, easing: 'ease-out' });
  }
}

/**
 * cancel ends the bookkeeping and the busy sign; the request itself isn't aborted from here.
 */
export const reportQuery: ReportQuery = { begin, reveal, cancel: (kind) => running.get(kind)?.end() };

/** Pressing a report's key again while it is being read would only ask the same again; changed filters go through. */
function dropRepeatedSubmit(event: SubmitEvent): void {
  for (const [kind, { fields }] of running) {
    const report = reports[kind];
    if (!(event.target instanceof Element) || event.target.id !== `${report.panel}Filters`) continue;
    // A submit without a submitter counts as the report's own key; another button in the form goes
    // through.
    const isOwnKey = !event.submitter || event.submitter === buttonOf(report);
    if (!isOwnKey || fields !== fieldsOf(report)) continue;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}

export function startReportQueries(): void {
  for (const report of Object.values(reports)) buttonOf(report)?.classList.add('report-query-button');
  // Capturing on document comes before the listeners on the form, so the stop can keep the event
  // from them.
  document.addEventListener('submit', dropRepeatedSubmit, true);
}
