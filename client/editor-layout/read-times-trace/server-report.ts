/*
 * Turns loosely typed reports into checked figures and leaves out what doesn't fit, so a missing
 * value never looks like a zero. Structured reports are written into the request's record, while
 * the two text forms are parsed and returned for a single sending. The lists of names decide what
 * is let through, and some of them also set the order of the labels in the readable view.
 */
import { isRecord } from '../../core/json-record';
import { type Figures, figuresOf, isDuration, isTraceId, isVersion, type TimedRequest } from './records';

/** What the server, the phone's proxy and the database's computer say of a request. */

export const editorStages = [
  'connection_open_ms',
  'schema_check_ms',
  'query_ms',
  'product_context',
  'extension_read',
  'assigned_suppliers',
  'purchase_context',
  'supplier_choices',
  'shared_details',
  'audit_permission',
  'edit_permission',
  'pending_saves',
  'legacy_history',
  'own_history',
  'inventory_history',
] as const;
const serverTimes = [
  'server_pre_dispatch_ms',
  'central_roundtrip_ms',
  'queue_ms',
  'queue_ms_precision',
  'node_batch_wait_ms',
  'node_operation_ms',
  'node_identity_wait_ms',
  'node_authorization_ms',
  'node_handler_ms',
];
const hostLoad = ['cpu_percent', 'available_mb', 'memory_percent'];
/**
 * Literal types, so that labels.ts fails to compile when a name added here has no label there.
 */
export const claimTimes = [
  'node_poll_gap_ms',
  'node_prepare_ms',
  'node_poll_ms',
  'server_handler_ms',
  'server_auth_ms',
  'server_claim_check_ms',
  'server_before_handler_ms',
] as const;
export const claimMoments = ['node_sent_at', 'server_received_at', 'server_assigned_at', 'node_received_at'] as const;
const proxyFigures = new Set([
  'queue_ms',
  'work_ms',
  'upstream_ms',
  'connect_ms',
  'headers_ms',
  'body_ms',
  'upstreams',
  'upstream_extra_count',
]);

/**
 * Wider than isDuration, which would drop an available_mb of 524288 for being above 300,000.
 */
const isLoad = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 && value <= 10_000_000;
/**
 * timeOfDay in figures.ts calls toISOString, which throws on an invalid date, so only moments that
 * parse may pass.
 */
const isMoment = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 40 && !Number.isNaN(Date.parse(value));
const recordOf = (value: unknown): object => (isRecord(value) ? value : {});

export function takeServerReport(request: TimedRequest, report: unknown): void {
  if (!isRecord(report)) return;
  if (isTraceId(report.trace_id)) request.trace_id = report.trace_id;
  if (isVersion(report.node_version)) request.node_version = report.node_version;
  // The groups of figures are replaced by each report, even with empty ones, whereas the ids, the
  // version and the claim keep their earlier values if a new report lacks them.
  request.editor_stages = figuresOf(recordOf(report.editor_stages), editorStages);
  request.host_load = figuresOf(recordOf(report.host_load), hostLoad, isLoad);
  request.server = figuresOf(report, serverTimes);
  const { claim } = report;
  if (!isRecord(claim)) return;
  const moments = claimMoments.map((name) => [name, claim[name]]).filter(([, moment]) => isMoment(moment));
  request.claim = { durations: figuresOf(claim, claimTimes), moments: Object.fromEntries(moments) };
}

/** "queue_ms=5;work_ms=20" */
export function parseProxyTiming(text: unknown): Figures {
  if (typeof text !== 'string' || text.length > 500) return {};
  const figures: Figures = {};
  for (const piece of text.split(';')) {
    // Names aren't trimmed: in "queue_ms=5; work_ms=20" the second is " work_ms" with its space,
    // and is dropped.
    const [name = '', value = ''] = piece.split('=');
    // The pattern must come before Number(), which would read an empty value as 0 and also accept
    // forms like 1e3.
    const isFigure = proxyFigures.has(name) && /^\d+(?:\.\d+)?$/.test(value);
    if (isFigure && isDuration(Number(value))) figures[name] = Number(value);
  }
  return figures;
}

/** "total_ms=12.5" */
export function parseServerTiming(text: unknown): number | undefined {
  // The whole text has to match: "total_ms=12.5" gives 12.5, "total_ms=12ms" gives undefined.
  const [, value] = /^total_ms=(\d+(?:\.\d+)?)$/.exec(typeof text === 'string' ? text : '') ?? [];
  return value !== undefined && isDuration(Number(value)) ? Number(value) : undefined;
}
