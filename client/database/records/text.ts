/*
 * Writes a record as plain lines, using the same title and fields as the page. The order is title,
 * times, fields, failure, then the steps with their diagnostic fields; field values go through
 * cleanText one by one on the way.
 */
import { cleanText } from '../trace/cleaning';
import { describeError, describeFailure } from '../trace/explanation';
import type { DatabaseConnectionRecord, TraceStepRecord } from '../trace/services';
import { databaseConnectionRecordTime, durationText } from './labels';
import {
  databaseConnectionRecordDiagnosticFields,
  databaseConnectionRecordFields,
  databaseConnectionRecordTitle,
} from './rows';

export const databaseConnectionRecordFailure = describeFailure;

/**
 * An empty label counts as none, so the id and then a fixed word take its place.
 */
export const stepName = ({ label, id }: TraceStepRecord): string => label || id || '连接步骤';

export function databaseConnectionStepReason({ error_details, error, detail }: TraceStepRecord): string {
  // An error goes before the plain detail, and error_details before error.
  return error_details || error ? describeError(error_details ?? error) : (detail ?? '');
}

const endings: Partial<Record<string, string>> = { failed: '（失败）', cancelled: '（已取消）' };

function stepLine(step: TraceStepRecord): string {
  const reason = databaseConnectionStepReason(step);
  // A result without an entry, such as success, adds nothing.
  const ending = endings[step.result] ?? '';
  // An empty reason yields an empty string, so the separator appears only with a reason: a failed
  // step reads name, duration, （失败）, then the dot and the reason.
  return `${stepName(step)}：${durationText(step.elapsed_ms)}${ending}${reason && ` · ${reason}`}`;
}

/**
 * A record as text, to be sent to whoever helps. Networks and computers are named by people, who may put a password or
 * an address there: those stay behind.
 */
export function databaseConnectionRecordText(record: DatabaseConnectionRecord): string {
  const failure = databaseConnectionRecordFailure(record);
  const lines = (fields: readonly (readonly [string, string])[]) =>
    fields.map(([label, value]) => `${label}：${cleanText(value)}`);
  return [
    `柏砚连接记录：${databaseConnectionRecordTitle(record)}`,
    `时间：${databaseConnectionRecordTime(record.created_at)}`,
    `用时：${durationText(record.elapsed_ms)}`,
    ...lines(databaseConnectionRecordFields(record)),
    ...(failure ? [`说明：${failure}`] : []),
    '连接步骤',
    ...lines(databaseConnectionRecordDiagnosticFields(record)),
    ...record.steps.map(stepLine),
  ].join('\n');
}
