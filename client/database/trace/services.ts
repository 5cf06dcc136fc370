/*
 * Declares the data and the handles of the connection trace. ConnectionTrace starts a
 * ConnectionTraceRecord for a check, that handle gives out steps, and ending it yields a plain
 * DatabaseConnectionRecord. The records hold nothing but data that survives JSON, since they are
 * stored as text and copied for listeners. An optional field that is missing means "not known",
 * which the explanations keep apart from false.
 */
import type { Id, Instant } from '../../../contract/values';
import type { ConnectionMode } from '../services';

/** The trace of connection checks: what was tried on the way to the database, how long it took and why it failed. */

export type NetworkTransport = 'wifi' | 'cellular' | 'ethernet' | 'offline' | 'unknown';
/**
 * A record or step begins as "pending" and takes one of the other results once.
 */
export type TraceResult = 'pending' | 'success' | 'failed' | 'cancelled';

export interface NetworkRecord {
  transport: NetworkTransport;
  internet_validated?: boolean;
  active_internet_validated?: boolean;
  active_transport?: NetworkTransport;
  /**
   * normaliseNetwork fills this and wifi_ip for Wi-Fi alone, with an empty text when the report
   * has no value.
   */
  ssid?: string;
  wifi_ip?: string;
  internet?: boolean;
  wifi_is_default?: boolean;
  client_public_ip?: string;
  computer_public_ip?: string;
  computer_network_name?: string;
  computer_adapter_name?: string;
  computer_name?: string;
}

export interface RouteRecord {
  mode: ConnectionMode;
  host_online?: boolean;
  host_connection_online?: boolean;
  /** What was tried when the way ended as "unavailable". */
  attempted_mode?: 'lan' | 'remote' | 'local';
  resource_id?: Id;
  label?: string;
  reason?: string;
  resource_name?: string;
  database_name?: string;
  computer_name?: string;
  /**
   * Holds an address in numbers, never the name of a host.
   */
  database_ip?: string;
  database_port?: string;
}

/**
 * As traceError builds it, the message is cleaned and cut to 300 characters, the name is one of
 * four known ones, the status lies between 100 and 599, and the code is a detection code.
 */
export interface TraceError {
  message: string;
  name?: string;
  status?: number;
  code?: string;
}

export interface TraceStepRecord {
  id: string;
  label: string;
  elapsed_ms: number;
  result: TraceResult;
  detail?: string;
  error_details?: TraceError;
  /**
   * The message of error_details, or a general text where that message is empty.
   */
  error?: string;
}

export interface DatabaseConnectionRecord {
  id: string;
  created_at: Instant;
  trigger: string;
  network: NetworkRecord;
  /** Empty in an old record whose way can no longer be read. */
  route: Partial<RouteRecord>;
  elapsed_ms: number;
  result: TraceResult;
  steps: TraceStepRecord[];
  error_details?: TraceError;
  error?: string;
  /** The steps that did not finish. */
  failure_steps?: string[];
}

/**
 * The first of these calls decides the step. Later ones change nothing and return a copy of it as
 * it stands.
 */
export interface ConnectionTraceStep {
  finish(result?: string, detail?: string): TraceStepRecord;
  fail(error: unknown): TraceStepRecord;
}

export interface ConnectionTraceRecord {
  bindSignal(signal: AbortSignal): ConnectionTraceRecord;
  setRoute(route: unknown): ConnectionTraceRecord;
  step(id: string, label: string): ConnectionTraceStep;
  /**
   * Words other than "failed" and "cancelled" count as success, and so does no word at all.
   */
  finish(result?: string, error?: unknown): DatabaseConnectionRecord;
  fail(error: unknown): DatabaseConnectionRecord;
  snapshot(): DatabaseConnectionRecord;
}

export type TraceEvent = 'started' | 'updated' | 'finished' | 'cleared';
export type TraceListener = (event: TraceEvent, record?: DatabaseConnectionRecord) => void;

export interface ConnectionTrace {
  start(trigger?: string): ConnectionTraceRecord;
  /** Copies of the finished records, newest first. */
  history(): DatabaseConnectionRecord[];
  clear(): void;
  /**
   * Returns the function that ends the subscription.
   */
  subscribe(listener: TraceListener): () => void;
}

/**
 * Everything has a default. Without storage, or with null, the device's own is used. clock
 * measures durations in milliseconds, while now gives the text for created_at. networkDetails may
 * return a promise.
 */
export interface ConnectionTraceOptions {
  storage?: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> | null;
  clock?: () => number;
  now?: () => string;
  network?: () => unknown;
  networkDetails?: (route: Partial<RouteRecord>) => unknown;
}

export interface ConnectionTraceModule {
  create(options?: ConnectionTraceOptions): ConnectionTrace;
  MAX_HISTORY: number;
  normaliseNetwork(report: unknown): NetworkRecord;
  normaliseRoute(route: unknown): RouteRecord | undefined;
  describeError(error: unknown): string;
  describeFailure(record: DatabaseConnectionRecord): string;
  explainConnection(record: DatabaseConnectionRecord): string[];
  failureSummary(record: DatabaseConnectionRecord): { reason: string; action: string } | null;
}

declare global {
  interface Window {
    LumatraDatabaseConnectionTrace?: ConnectionTraceModule;
  }
}

declare module '../../core/services' {
  interface Services {
    databaseConnectionTrace: ConnectionTrace;
  }
}
