/*
 * Builds the inquiry page in a test document, with a scripted server and stubbed services around
 * the real search, table and batch code. A test calls openInquiry first, tells the catalogue what
 * each path answers, then acts through search, chooseStore or the services. What the page did can
 * be read from the recorded requests, the messages, the opened barcodes and the shared state. Each
 * call of openInquiry empties that state and the local storage before it fills them anew.
 */
import { vi } from 'vitest';
import type { InquiryRow } from '../../contract/inquiry';
import { coreState } from '../core/initial-state';
import { provide, type Services, services } from '../core/services';
import { beginState, state } from '../core/state';
import { element, pretendHost } from '../ui/page-under-test';
import batchRetailBar from './batch-retail/bar.html?raw';
import batchRetailDialogs from './batch-retail/dialogs.html?raw';
import { requireOnlinePriceChange } from './batch-retail/pending';
import { start as startBatchRetail } from './batch-retail/start';
import panel from './panel.html?raw';
import supplierPrices from './search/supplier-prices.html?raw';
import { startInquirySearch } from './start-search';
import { startInquiryTable } from './start-table';
import { inquiryState } from './state';

/** For tests: the inquiry's page with a store behind it that answers as told, whenever it is told to. */

export const product = (barcode: string, changes: Partial<InquiryRow> = {}): InquiryRow => ({
  barcode,
  gid: Number(barcode),
  name: `商品${barcode}`,
  source_updated_at: '2026-03-12T18:42:00Z',
  ...changes,
});

/**
 * Barcodes count up from the first: products(2, 7) gives '7' and '8'.
 */
export const products = (count: number, first = 1): InquiryRow[] =>
  Array.from({ length: count }, (_, index) => product(String(first + index)));

export interface Asked {
  path: string;
  query: URLSearchParams;
  signal?: AbortSignal | null;
}

/**
 * A function is called with the request at hand, a promise is awaited, and an Error among the
 * results is thrown.
 */
type Answer = unknown | ((asked: Asked) => unknown);

/** An answer that comes when the test says so. */
export function later(): { promise: Promise<unknown>; give(value: unknown): Promise<void> } {
  // The promise runs its callback at once, so the real resolver has replaced this placeholder
  // before later() returns.
  let settle: (value: unknown) => void = () => {};
  const promise = new Promise((resolve) => {
    settle = resolve;
  });
  return {
    promise,
    // Waits for the page as well, so a test can look at the result right after giving the answer.
    give: async (value) => {
      settle(value);
      await settled();
    },
  };
}

/** After everything that can go on without the server has done so. */
export const settled = async (): Promise<void> => {
  // Each turn lets waiting promise callbacks run. Timers and animation frames don't come about
  // this way; a test that needs a frame waits for one itself.
  for (let turn = 0; turn < 30; turn += 1) await Promise.resolve();
};

export class ScriptedCatalogue {
  readonly asked: Asked[] = [];
  readonly #answers = new Map<string, Answer[]>();

  /** What a path answers, one after the other; the last answer stays. */
  answer(path: string, ...answers: Answer[]): void {
    // Replaces whatever the path had left to answer, so a test can change the server's mind
    // halfway.
    this.#answers.set(path, answers);
  }

  to(path: string): Asked[] {
    return this.asked.filter((request) => request.path === path);
  }

  readonly api = async <T>(address: string, { signal }: { signal?: AbortSignal | null } = {}): Promise<T> => {
    // The origin completes addresses that are mere paths. Answers are found by path alone; the
    // query is kept for the test to check.
    const { pathname, searchParams } = new URL(address, location.origin);
    const asked = { path: pathname, query: searchParams, signal };
    // Noted before the answer is awaited, so requests still on their way are counted too.
    this.asked.push(asked);
    const answers = this.#answers.get(pathname) ?? [];
    // With answers A and B the first request takes A, and B serves the second and all later ones.
    // A path without answers gives undefined, which ends as an empty list.
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    const value: unknown = await (typeof answer === 'function' ? answer(asked) : answer);
    // The signal is only recorded: an aborted request still gets its answer, so the page itself
    // has to discard late replies.
    if (value instanceof Error) throw value;
    // The test says what each path answers.
    return structuredClone(value ?? []) as T;
  };
}

/** A connected store whose owner looks at it. */
const neighbours: Partial<Services> = {
  matrixProductReadDenied: () => false,
  ensureInquiryDatabaseAccess: async () => {},
  isOwnInquiryStore: () => true,
  refreshOwnDatabaseStatus: async () => {},
  isAuthorizedInquiryStore: () => true,
  hasOwnPosBinding: () => true,
  canUseSelectedDatabaseRead: () => true,
  canUseSelectedDatabaseWrite: () => true,
  selectedDatabaseMayWrite: () => true,
  canCreateProductInSelectedDatabase: () => true,
  // Without a resource hearsEveryChange stays false, so only its age can prove a list current.
  inquiryStoreDatabaseResource: () => null,
  synchronizeDatabaseBackupScope: () => {},
  withWaitingEdit: () => null,
  updatePriceStoreSourceNote: () => {},
  usingChosenDatabaseBackup: () => false,
  databaseBackupReconnectPending: () => false,
  // A false here would make readWholeList drop the list it has just received.
  verifyDatabaseBackupConnection: async () => true,
  markDatabaseBackupRecovered: () => {},
  // No backup is taken, so a failed load goes on to its error message and the retry button.
  promptDatabaseBackup: async () => false,
  tryOpenBackupFirstProduct: async () => false,
  canUseBackupFirstProduct: () => false,
  posProductMetadataCacheKey: () => '7|lan||1',
  supplierLabel: (key) => key,
};

export interface OpenInquiry {
  catalogue: ScriptedCatalogue;
  /** Messages that were shown, errors and others. */
  said: string[];
  /** Products opened in the editor. */
  opened: string[];
}

export function openInquiry({ host = '', ...answers }: Partial<Services> & { host?: string } = {}): OpenInquiry {
  pretendHost(host);
  // search() looks at this class to choose the input it types into.
  document.documentElement.classList.toggle('windows-native-shell', host.startsWith('VarnoWindows'));
  localStorage.clear();
  // The object is emptied and not replaced, because the modules under test have imported this very
  // one.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  // Cloned, so that nothing a test changes deep inside reaches the next one.
  beginState(coreState, structuredClone(inquiryState), { dashboard: null, account: null, databaseAccess: null });
  document.body.innerHTML = `<section class="tab-panel active" id="priceSearch">${panel}${batchRetailBar}</section>${supplierPrices}
    <dialog id="posProductEditor"></dialog>${batchRetailDialogs}`;
  // The first option is selected by default, so a test begins in store '1'.
  element('#priceStoreSelect').innerHTML = '<option value="1">中心店</option><option value="2">分店</option>';
  const catalogue = new ScriptedCatalogue();
  const said: string[] = [];
  const opened: string[] = [];
  provide({
    ...neighbours,
    requireOnlinePriceChange,
    api: catalogue.api,
    notice: (message) => said.push(message),
    showOfflineProductSearchMessage: (message) => said.push(message),
    openPosProductEditor: async (barcode) => {
      services.captureInquiryEditorReturn();
      opened.push(barcode);
      return true;
    },
    openNewPosProduct: vi.fn(async () => {}),
    showNewProductPrompt: vi.fn(),
    stopBarcodeScanner: () => {},
    ...answers,
  });
  // Started last, when markup, state and services are all in place.
  startInquiryTable();
  startInquirySearch();
  startBatchRetail();
  return { catalogue, said, opened };
}

export const shownBarcodes = (): string[] => state.marketSearchRows.map(({ barcode }) => barcode);

/** Puts a text into the search box in use and presses Enter. */
export async function search(text: string, mode?: Parameters<Services['setInquirySearchMode']>[0]): Promise<void> {
  // Without a mode the one in use stays.
  if (mode) services.setInquirySearchMode(mode, { focus: false });
  const isWindows = document.documentElement.classList.contains('windows-native-shell');
  const input = element<HTMLInputElement>(isWindows ? '#windowsInquiryInput' : '#globalSearchInput');
  input.value = text;
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  await settled();
}

export async function chooseStore(id: string): Promise<void> {
  const select = element<HTMLSelectElement>('#priceStoreSelect');
  select.value = id;
  select.dispatchEvent(new Event('change'));
  await settled();
}
