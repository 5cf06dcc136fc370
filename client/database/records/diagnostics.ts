/*
 * Follows one connection check live in a dialog and copies its record as text. Opening the dialog
 * subscribes to the trace, waits for a check under way to end, then starts a forced one whose
 * records are drawn as they arrive. The two module variables hold the record shown last, which
 * copying uses by default, and the present subscription, which also tells whether an opening is
 * still the current one. Closing the dialog in whatever way ends the subscription.
 */
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { untilConnectionChecked } from '../../core/sessions/finding-shop';
import type { DatabaseConnectionRecord } from '../trace/services';
import { databaseConnectionTriggerLabel, durationText, resultLabel } from './labels';
import { renderConnectionSteps } from './markup';
import { databaseConnectionRecordTitle } from './rows';
import { databaseConnectionRecordFailure, databaseConnectionRecordText } from './text';

/**
 * What is copied when no record has been shown yet: a pending check without steps, so that the
 * text can still be built.
 */
const noCheck: DatabaseConnectionRecord = {
  id: '',
  created_at: '',
  trigger: 'manual-diagnostic',
  network: { transport: 'unknown' },
  route: {},
  elapsed_ms: 0,
  result: 'pending',
  steps: [],
};

let databaseConnectionDiagnosticsRecord: DatabaseConnectionRecord | null = null;
let databaseConnectionDiagnosticsUnsubscribe: (() => void) | null = null;

const dialogElement = (): HTMLDialogElement | null => $<HTMLDialogElement>('#databaseConnectionDiagnosticsDialog');

function renderDatabaseConnectionDiagnostics(record: DatabaseConnectionRecord | null): void {
  const title = $('#databaseConnectionDiagnosticsTitle');
  const summary = $('#databaseConnectionDiagnosticsSummary');
  const steps = $('#databaseConnectionDiagnosticsSteps');
  // If one of these is missing, the record isn't remembered either, and copying keeps to the
  // earlier one.
  if (!title || !summary || !steps) return;
  databaseConnectionDiagnosticsRecord = record;
  if (!record) {
    title.textContent = '等待下一次连接';
    summary.textContent = '将记录真实连接步骤与每一步耗时。';
    steps.replaceChildren();
    return;
  }
  const failure = databaseConnectionRecordFailure(record);
  title.textContent = record.result === 'pending' ? resultLabel('pending') : databaseConnectionRecordTitle(record);
  summary.textContent = `${databaseConnectionTriggerLabel(record.trigger)} · ${durationText(record.elapsed_ms)}${
    failure && `。${failure}`
  }`;
  setHtml(steps, html`${renderConnectionSteps(record.steps, false)}`);
}

/** Shows the next check step by step, and starts one. */
export async function openDatabaseConnectionDiagnostics(): Promise<void> {
  const dialog = dialogElement();
  if (!dialog) return;
  // Opening again while the dialog is open would otherwise leave two subscriptions drawing into
  // it.
  databaseConnectionDiagnosticsUnsubscribe?.();
  renderDatabaseConnectionDiagnostics(null);
  // By Escape, too.
  dialog.addEventListener('close', stopFollowing, { once: true });
  if (!dialog.open) dialog.showModal();
  let followed = '';
  const unsubscribe = services.databaseConnectionTrace.subscribe((event, record) => {
    if (!record) return;
    // The first check to start is the one followed. If 'a' starts and then 'b', followed stays 'a'
    // and the records of 'b' are passed over.
    if (event === 'started') followed ||= record.id;
    if (record.id === followed) renderDatabaseConnectionDiagnostics(record);
  });
  databaseConnectionDiagnosticsUnsubscribe = unsubscribe;
  try {
    // A check that is already under way would answer in place of this one, and leave nothing to follow.
    await untilConnectionChecked();
    // During the wait the dialog may have been closed (null) or opened anew (another function), or
    // a check may have started by itself and is being followed already.
    if (databaseConnectionDiagnosticsUnsubscribe !== unsubscribe || followed) return;
    await services.loadDatabaseAccess({ force: true, trigger: 'manual-diagnostic' });
  } catch {
    // The record that the dialog shows says why.
  }
}

function stopFollowing(): void {
  databaseConnectionDiagnosticsUnsubscribe?.();
  databaseConnectionDiagnosticsUnsubscribe = null;
}

export function closeDatabaseConnectionDiagnostics(): void {
  const dialog = dialogElement();
  // Closing fires the 'close' event, and that runs stopFollowing.
  if (dialog?.open) dialog.close();
}

export async function copyDatabaseConnectionRecord(
  record: DatabaseConnectionRecord = databaseConnectionDiagnosticsRecord ?? noCheck,
): Promise<void> {
  try {
    await navigator.clipboard.writeText(databaseConnectionRecordText(record));
    services.notice('连接记录已复制，可以发给帮您检查的人');
  } catch {
    services.notice('无法复制连接记录，请允许使用剪贴板后重试', true);
  }
}
