/*
 * Builds the markup of one connection record: heading, failure notice, fields and the fold with
 * its steps. `renderConnectionRecord` puts these together from the functions above it, and
 * `RecordPlace` decides between the phone's single card and an entry that can be folded. On the
 * phone the fields may give way to a comparison of networks, and `furtherFields` then fills the
 * fold with what that left out. The data attributes written here are what the click handling and
 * the next redraw read back, so both sides have to change together.
 */
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { failureSummary } from '../trace/explanation';
import type { DatabaseConnectionRecord, TraceStepRecord } from '../trace/services';
import { databaseConnectionRecordTime, durationText } from './labels';
import {
  addressParts,
  databaseConnectionNetworkSegmentMismatch,
  databaseConnectionRecordCompactFields,
  databaseConnectionRecordDiagnosticFields,
  databaseConnectionRecordFields,
  databaseConnectionRecordNetworkRows,
  databaseConnectionRecordTitle,
  databaseConnectionRouteMode,
  differingParts,
  type Field,
  fieldLabels,
} from './rows';
import { databaseConnectionRecordFailure, databaseConnectionStepReason, stepName } from './text';

/** Names of people, networks and computers come from outside: `html` shows them as the text that they are. */

const comparedAddresses: readonly string[] = [fieldLabels.phoneWifiIp, fieldLabels.phoneIp, fieldLabels.databaseIp];
/**
 * Its `text` is the empty string, by which `renderDatabaseConnectionRecordDetails` sees that there
 * is no comparison.
 */
const nothing = html``;

/** Marks in an address what puts the phone on another network than the database. */
function renderDatabaseConnectionNetworkValue(label: string, value: string, record: DatabaseConnectionRecord): Markup {
  // Only the compared labels are split into parts. Any other value, or one that gives no parts, is
  // shown whole.
  const parts = comparedAddresses.includes(label) ? addressParts(value) : null;
  if (!parts || !databaseConnectionNetworkSegmentMismatch(record)) return html`${value}`;
  const differs = differingParts(record);
  // The dots are put back between the parts: the first has index 0 and gets none, so four parts
  // give three dots.
  return html`${parts.map((part, index) => html`${index > 0 && '.'}${differs[index] ? html`<mark>${part}</mark>` : part}`)}`;
}

function renderFields(fields: readonly Field[], record: DatabaseConnectionRecord): Markup {
  const rows = fields.map(
    ([label, value]) =>
      html`<div><dt>${label}</dt><dd>${renderDatabaseConnectionNetworkValue(label, value, record)}</dd></div>`,
  );
  return html`<dl class="connection-record-fields">${rows}</dl>`;
}

function renderDatabaseConnectionNetworkComparison(record: DatabaseConnectionRecord): Markup {
  const isLan = databaseConnectionRouteMode(record) === 'lan';
  // On a LAN route a row with a single field compares nothing and is dropped, for example a public
  // IP that phone and computer share. `furtherFields` brings it back in the fold.
  const rows = databaseConnectionRecordNetworkRows(record).filter((row) => !isLan || row.length > 1);
  if (!rows.length) return nothing;
  const entry = ([label, value]: Field) =>
    html`<div><dt>${label}</dt><dd>${renderDatabaseConnectionNetworkValue(label, value, record)}</dd></div>`;
  return html`<div class="connection-record-comparison">${rows.map(
    (row) => html`<dl class="${row.length === 1 && 'single'}">${row.map(entry)}</dl>`,
  )}</div>`;
}

/** What to do, and below it everything that is known about the failure. */
function renderDatabaseConnectionFailureNotice(
  record: DatabaseConnectionRecord,
  failureText: string,
  latest: boolean,
): Markup {
  // An empty failure text means that there is nothing to tell, so the action is left out as well.
  if (!failureText) return nothing;
  const action = failureSummary(record)?.action;
  const label = record.result === 'cancelled' ? '取消说明' : '失败说明';
  // Each line goes through `html` by itself, so only the `<br>` between the lines is raw markup.
  const lines = failureText.split('\n').map((line, index) => html`${index > 0 && rawHtml('<br>')}${line}`);
  // The latest card shows just what to do. The full explanation appears with the entries of the
  // list.
  return html`${action && html`<p class="connection-record-action">${action}</p>`}${
    !latest && html`<div class="connection-record-failure"><b>${label}</b>：${lines}</div>`
  }`;
}

/** Dots stand between the parts of a line for who hears or copies it; the eye has the columns. */
const dot = rawHtml('<i> · </i>');
/**
 * Results without an entry, such as `success`, add no words before the duration.
 */
const stepEndings: Partial<Record<string, string>> = { failed: '失败 · ', cancelled: '已取消 · ' };

/** The steps of a check. In a record each says how it ended, in the dialog its mark does. */
export function renderConnectionSteps(steps: readonly TraceStepRecord[], withEndings: boolean): Markup {
  if (!steps.length) return html`<li class="connection-step-none">没有记录到连接步骤。</li>`;
  return html`${steps.map((step) => {
    const reason = databaseConnectionStepReason(step);
    const ending = withEndings && stepEndings[step.result];
    return html`<li class="${step.result || 'pending'}"><b>${stepName(step)}</b>${
      reason && html`<span class="connection-step-reason">${dot}${reason}</span>`
    }<span class="connection-step-time">${dot}${ending}${durationText(step.elapsed_ms)}</span></li>`;
  })}`;
}

/** The apps draw their own arrow in its place. */
const fold = html`<span class="fold-toggle" aria-hidden="true"
  ><span>展开</span><span>收起</span>${rawHtml(icon('down', 'small'))}</span
>`;

/** What the folded part says before the steps: whatever the rows above it have left out. */
function furtherFields(record: DatabaseConnectionRecord, shown: readonly Field[], isCompared: boolean): Field[] {
  // Works in two ways. Without a comparison it takes every field whose label is not shown yet;
  // with one, it takes the one-field network row and the names of computer, resource and database.
  const all = databaseConnectionRecordFields(record);
  if (!isCompared) {
    const labels: string[] = shown.map(([label]) => label);
    const isPhoneIpShown = labels.includes(fieldLabels.phoneIp);
    // Once the phone's IP is shown, its Wi-Fi IP is dropped too, although the label differs, so
    // the phone does not get a second address row.
    return all.filter(([label]) => !labels.includes(label) && !(isPhoneIpShown && label === fieldLabels.phoneWifiIp));
  }
  const single = databaseConnectionRecordNetworkRows(record).find((row) => row.length === 1);
  const names: string[] = [fieldLabels.computerName, fieldLabels.resourceName, fieldLabels.databaseName];
  return [...(single ?? []), ...all.filter(([label]) => names.includes(label))];
}

function renderDatabaseConnectionRecordDetails(
  record: DatabaseConnectionRecord,
  latest: boolean,
  onPhone: boolean,
): Markup {
  const shown = onPhone ? databaseConnectionRecordCompactFields(record) : databaseConnectionRecordFields(record);
  // The latest card has neither fold nor steps. After a failure its fields go as well, which
  // leaves heading and notice.
  if (latest) return record.result === 'failed' ? nothing : renderFields(shown, record);
  const comparison = onPhone ? renderDatabaseConnectionNetworkComparison(record) : nothing;
  // Decided from the finished markup, because the filter for LAN routes can empty the comparison
  // even when the record has network rows.
  const isCompared = comparison.text !== '';
  const further = onPhone ? furtherFields(record, shown, isCompared) : [];
  return html`${isCompared ? comparison : renderFields(shown, record)}
    <details class="connection-record-more">
      <summary>${onPhone ? '更多资料与连接步骤' : '连接步骤'}${fold}</summary>
      ${renderFields([...further, ...databaseConnectionRecordDiagnosticFields(record)], record)}
      <ol class="connection-steps">${renderConnectionSteps(record.steps, true)}</ol>
    </details>`;
}

interface RecordPlace {
  /**
   * Index in the trace's history, 0 being the newest. The copy button hands it back to find its
   * record.
   */
  position: number;
  /**
   * Names the record across redraws, when its position may have changed.
   */
  key: string;
  /** The phone's one card, which is always open and has nothing to press. */
  latest: boolean;
  onPhone: boolean;
  open: boolean;
}

export function renderConnectionRecord(record: DatabaseConnectionRecord, place: RecordPlace): Markup {
  const { position, key, latest, onPhone, open } = place;
  const heading = html`<span class="connection-record-mark" aria-hidden="true"></span>
    <b class="connection-record-title">${databaseConnectionRecordTitle(record)}</b>
    <span class="connection-record-when"><span class="connection-record-time">${databaseConnectionRecordTime(
      record.created_at,
    )}</span>${dot}<span>${durationText(record.elapsed_ms)}</span></span>`;
  const notice = renderDatabaseConnectionFailureNotice(record, databaseConnectionRecordFailure(record), latest);
  const details = renderDatabaseConnectionRecordDetails(record, latest, onPhone);
  // Built with `html`, so the key, which may come from storage, is escaped, while the finished
  // attributes can be set into either tag as markup.
  const attributes = html`class="connection-record ${record.result || 'pending'}${latest && ' latest'}" data-connection-record="${key}"`;
  if (latest)
    return html`<li ${attributes}><div class="connection-record-heading">${heading}</div>${notice}${details}</li>`;
  // `aria-expanded` and `hidden` both follow `open` and must agree: a click reads `hidden` to
  // choose the new state, and the next redraw reads `aria-expanded` to restore it.
  return html`<li ${attributes}>
    <button class="connection-record-heading" type="button" data-connection-record-toggle="${position}" aria-expanded="${open}">
      ${heading}<span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span>
    </button>
    ${notice}
    <div class="connection-record-details" data-connection-record-details="${position}"${!open && rawHtml(' hidden')}>${details}</div>
    <button class="key bare dense" type="button" data-copy-connection-record="${position}">复制</button>
  </li>`;
}
