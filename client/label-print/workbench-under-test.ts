/*
 * Sets the stage for tests of the label page: a made-up bridge answers label-print requests from a
 * map and writes down what was asked. beginLabels() has to come first, because it empties storage,
 * map and record, signs in, puts idle functions in place of the services and lays out answers for
 * one cash desk with one profile. A test then changes the answers, or provides services of its
 * own, before it loads the page.
 */
import { vi } from 'vitest';
import {
  type LabelPrintScope,
  labelPrintPath,
  type PrinterProfile,
  type PrintTarget,
} from '../../contract/label-print';
import type { ApiOptions } from '../core/requests/options';
import { provide, type Services } from '../core/services';
import { currentContextKey } from './workbench-state/context';
import { forgetEverything, page } from './workbench-state/page';

/** For page tests: printing without a server and without the rooms that the test doesn't start itself. */

type Answer = unknown | Error | ((options: ApiOptions, path: string) => unknown);

/** By the path after "/api/label-print/", without its query; an error is a refusal. */
export const answers = new Map<string, Answer>();

export interface SentToLabels {
  method: string;
  /** With its query. */
  path: string;
  headers: Readonly<Record<string, string>>;
  body: unknown;
}
export const sent: SentToLabels[] = [];

/**
 * Compares without the query: a request sent as "jobs?state=open" is found under "jobs".
 */
export const sentTo = (path: string): SentToLabels[] => sent.filter((request) => request.path.split('?')[0] === path);

async function api(address: string, options: ApiOptions = {}): Promise<unknown> {
  const path = address.slice(labelPrintPath.length);
  const { method = 'GET', headers = {}, body } = options;
  // Written down before the answer is looked up, so a request that is refused or finds no answer
  // counts as sent too. A body that isn't text is recorded as undefined.
  sent.push({ method, path, headers, body: typeof body === 'string' ? JSON.parse(body) : undefined });
  const answer = answers.get(path.split('?')[0] ?? '');
  const reply = typeof answer === 'function' ? await answer(options, path) : answer;
  // A function that returns undefined ends here as well as a path without an entry. An empty reply
  // has to be given as null.
  if (reply === undefined) throw new Error(`Nothing answers ${path}.`);
  if (reply instanceof Error) throw reply;
  return reply;
}

export const scopeOf = (database: string): LabelPrintScope => ({
  resource_id: database,
  device_id: 'device-1',
  source_platform: 'WEB',
  actor_key: 'demo',
  author_kind: 'owner',
  can_print: true,
});

/**
 * One object for all tests, and part of the answers that beginLabels() lays out. A test that
 * changed it would change it for those after it.
 */
export const cashDesk: PrintTarget = {
  id: 'computer-1',
  name: 'CAJA-1',
  online: true,
  target_kind: 'WINDOWS_QUEUE',
  queues: [
    { name: 'Etiquetas', available: true },
    { name: 'Oficina', available: false },
  ],
};

/**
 * The changes are spread last and not merged in depth: whoever passes `paper` or `fonts` must pass
 * the whole object.
 */
export const printerProfile = (changes: Partial<PrinterProfile> = {}): PrinterProfile => ({
  id: 'profile-1',
  version: '1',
  target_kind: 'WINDOWS_QUEUE',
  target_device_id: cashDesk.id,
  queue_name: 'Etiquetas',
  protocol: 'WINDOWS_GDI',
  bluetooth_address: '',
  paper: { width_mm: 60, height_mm: 40, margin_mm: 2, dpi: 203, orientation: 'portrait', detection: 'gap', gap_mm: 3 },
  fonts: { name: 12, price: 36, specification: 10 },
  can_print: true,
  blocked_reason: '',
  ...changes,
});

const nothing = () => {};

/** As long as a test starts no room that does more. */
const quiet: Partial<Services> = {
  updateLabelControls: nothing,
  clearLabelPreview: nothing,
  renderLabelBatch: nothing,
  renderLabelJob: nothing,
  restoreLabelJob: async () => {},
  renderLabelProducts: nothing,
  showWaitingLabels: nothing,
  renderPrinterList: nothing,
  showPrinterHome: nothing,
  openPrinterDetails: nothing,
  stopPrinterRecovery: nothing,
  stopWatchingPrinter: nothing,
  openPhoneLabelPreview: nothing,
  closePhoneLabelPreview: nothing,
  resumeLabelJob: nothing,
  followLabelStatus: nothing,
  adoptLabelContext: nothing,
  loadLabelPage: async () => {},
  leaveLabelPage: nothing,
};

/** Signs in to a database; nothing is loaded yet, and nothing is kept from the test before. */
export function signInToLabels(database = '7', former: { former_resource_id?: string } = {}): void {
  vi.stubGlobal('labelAccountContext', () => ({ account_key: 'demo', resource_id: database, ...former }));
}

export function beginLabels(database = '7'): void {
  localStorage.clear();
  // Emptied in place, since the tests hold this same array.
  sent.length = 0;
  answers.clear();
  // The bridge has nothing but `api`. Without a connection mode, the page raises no obstacle for a
  // missing database.
  vi.stubGlobal('LumatraAppBridge', { api });
  signInToLabels(database);
  provide(quiet);
  forgetEverything();
  // Taken after signing in and after the page was emptied. As it already matches the present
  // context, the first adoptContext() finds nothing to reset.
  page.contextKey = currentContextKey();
  answers.set('scope', scopeOf(database));
  answers.set('targets', { targets: [cashDesk] });
  answers.set('profiles', { profiles: [printerProfile()] });
}
