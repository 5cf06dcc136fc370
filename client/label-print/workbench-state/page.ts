import type { LabelLayout } from '../../../contract/label-layout';
import type {
  BatchSubmitRequest,
  LabelPrintBatch,
  LabelPrintJob,
  LabelPrintScope,
  LabelProductPage,
  LabelProductQuery,
  LabelProductRow,
  PrinterProfile,
  PrintTarget,
  ReprintRequest,
  SubmitRequest,
  TemplateKind,
} from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import type { PrinterState } from '../../core/host/bridges';

/** What a product gets in place of what the whole batch gets. */
export interface LabelOverride {
  template_kind?: TemplateKind;
  copies?: number;
}

/** The products that were found, and which of them get a label. */
export interface ProductList {
  /** In the order in which they were loaded. */
  rows: LabelProductRow[];
  /** The head of the answer that the rows come from; null before the first one. */
  result: Pick<LabelProductPage, 'query_id' | 'total'> | null;
  /** The query of the result: a narrow window reads its further pages. */
  query: LabelProductQuery | null;
  /** Of a narrow window: what it has read so far, and which of it is shown. */
  pages: LabelProductPage[];
  pageIndex: number;
  /** Of a wide window: which rows of the sorted table are shown. */
  tablePage: number;
  /** Barcode to the query that found it. */
  readonly queryOf: Map<string, Id>;
  readonly selected: Set<string>;
  /** Taken out again while `allSelected` holds. */
  readonly excluded: Set<string>;
  /** Every product of the result gets a label. */
  allSelected: boolean;
  readonly overrides: Map<string, LabelOverride>;
  /** How the result was looked for; "auto" when it was only loaded. */
  loadMode: string;
  /** Why there is no result; "dropped" while the user says what else the list is to be made of. */
  reading: 'not yet' | 'running' | 'failed' | 'dropped';
}

/** What the server drew, as it will be asked to print it: only this can be printed. */
export interface PreviewResult {
  can_print: boolean;
  /** The default template as it was then. */
  templateStamp: string | null;
  /** Has an id, so that one job is made from it, however often it is sent. */
  request: SubmitRequest | BatchSubmitRequest;
}

export type PendingReprint = { job_id: Id } & ReprintRequest;

/** What is kept on the device from the moment a job is sent: a lost answer is asked for again with the same id. */
export interface PrintRecoveryRecord extends Partial<SubmitRequest>, Partial<BatchSubmitRequest> {
  job_id?: Id;
  batch_id?: Id;
  pending_reprint?: PendingReprint | null;
}

/** Everything that belongs to one account in one database. */
interface AdoptedState {
  /** The scope and the printers are loaded. */
  initialised: boolean;
  initialisationFailed: boolean;
  /** Shared by all who ask while it runs. */
  initialisation: Promise<void> | null;
  profilesError: string;
  targetsError: string;
  statusText: string;
  statusIsError: boolean;
  /** One action of the user runs; a second one waits for no one and is dropped. */
  busy: boolean;
  scope: LabelPrintScope | null;
  targets: PrintTarget[];
  profiles: PrinterProfile[];
  /** The one that the next labels are printed with. */
  profile: PrinterProfile | null;
  /** A copy of the profile's, which the paper fields change. */
  designLayout: LabelLayout | null;
  /** A template was put into the printer's form for once, without becoming the default. */
  temporaryTemplate: boolean;
  /** The form no longer says what the profile says: nothing is printed before it is saved. */
  settingsChanged: boolean;
  products: ProductList;
  preview: PreviewResult | null;
  job: LabelPrintJob | null;
  batch: LabelPrintBatch | null;
  recovery: PrintRecoveryRecord | null;
  pendingReprint: PendingReprint | null;
  /** The job whose unsent rest was looked at. */
  continuedJob: Id | null;
  /** What the phone's app last said of its printer; null until it was asked. */
  phoneStatus: PrinterState | null;
}

export interface LabelPage extends AdoptedState {
  /** Raised whenever the page drops everything: answers to what was asked before are dropped, too. */
  generation: number;
  /** Raised whenever the page is left, for prints that must not go on then. */
  leaveCount: number;
  /** The account context, as text, that all of this belongs to. */
  contextKey: string;
  /** Which printers the list shows. */
  deviceKind: 'bluetooth' | 'computer';
  /** Labels that are being printed without the page: from the product editor, or after a save. */
  directPrints: number;
  /** The camera looks for the code of a product that gets a label. */
  scannerOpen: boolean;
}

export const emptyProductList = (): ProductList => ({
  rows: [],
  result: null,
  query: null,
  pages: [],
  pageIndex: 0,
  tablePage: 0,
  queryOf: new Map(),
  selected: new Set(),
  excluded: new Set(),
  allSelected: false,
  overrides: new Map(),
  loadMode: 'auto',
  reading: 'not yet',
});

const nothingLoaded = (): AdoptedState => ({
  initialised: false,
  initialisationFailed: false,
  initialisation: null,
  profilesError: '',
  targetsError: '',
  statusText: '',
  statusIsError: false,
  busy: false,
  scope: null,
  targets: [],
  profiles: [],
  profile: null,
  designLayout: null,
  temporaryTemplate: false,
  settingsChanged: false,
  products: emptyProductList(),
  preview: null,
  job: null,
  batch: null,
  recovery: null,
  pendingReprint: null,
  continuedJob: null,
  phoneStatus: null,
});

export const page: LabelPage = {
  generation: 0,
  leaveCount: 0,
  contextKey: '',
  deviceKind: 'computer',
  directPrints: 0,
  scannerOpen: false,
  ...nothingLoaded(),
};

/** For another account or database. */
export function forgetEverything(): void {
  Object.assign(page, nothingLoaded(), { generation: page.generation + 1 });
}

/** While it holds, nothing can be pressed. */
export const isLocked = (): boolean => page.busy || !page.initialised;
