import type { CatalogSearchMode, InquiryRow } from './inquiry';
import type { LabelLayout } from './label-layout';
import type { Hash, Id, Instant } from './values';

/** Printing labels. Who prints sends the header `x-lumatra-database-resource`. */

export interface LabelPrintScope {
  resource_id: Id;
  device_id: Id;
  source_platform: 'ANDROID' | 'WINDOWS' | 'WEB';
  /** Whose templates and default printers these are. */
  actor_key: string;
  author_kind: 'owner' | 'employee';
  /** Who may not print gets false here and empty lists everywhere else. */
  can_print: boolean;
}

export type PrintTargetKind = 'ANDROID_BLUETOOTH' | 'WINDOWS_QUEUE';

/** A device that labels can be sent to. */
export interface PrintTarget {
  id: Id;
  name: string;
  online: boolean;
  target_kind: PrintTargetKind;
  /** Of a computer. */
  queues: { name: string; available: boolean }[];
  requires_native_verification?: boolean;
}

export interface LabelPaper {
  width_mm: number;
  height_mm: number;
  margin_mm: number;
  dpi: number;
  orientation: 'portrait' | 'landscape';
  detection: 'continuous' | 'gap' | 'black_mark';
  /** The black mark's height, too. */
  gap_mm?: number;
}

export interface PrinterProfile {
  id: Id;
  version: string;
  target_kind: PrintTargetKind;
  target_device_id: Id;
  queue_name: string;
  protocol: 'TSPL' | 'CPCL' | 'WINDOWS_GDI' | 'UNCONFIGURED';
  bluetooth_address: string;
  paper: LabelPaper;
  fonts: { name: number; price: number; specification: number };
  design_layout?: LabelLayout;
  can_print: boolean;
  blocked_reason: string;
}

export type ProfileDraft = Omit<PrinterProfile, 'version' | 'can_print' | 'blocked_reason'>;

export interface ProfileSave {
  profile: ProfileDraft;
  /** Null: a new one. */
  expected_version: string | null;
}

export type PrintStatus =
  | 'RENDERED'
  | 'DISPATCH_REQUESTED'
  | 'SUBMITTING'
  | 'SUBMITTED_TO_OS'
  | 'DELIVERY_UNCERTAIN'
  | 'FAILED_BEFORE_SUBMIT'
  | 'CONFIRMED_PRINTED'
  | 'CANCELLED';

export interface LabelPrintItem {
  item_id: Id;
  barcode: string;
  status: PrintStatus;
  copies: number;
  confirmed_copies: number;
}

export interface LabelPrintPage {
  page_id: Id;
  status: PrintStatus;
  slots: { slot_id: Id; gid: number; barcode: string; copies: number }[];
  confirmed_slots: Id[];
  error: string;
}

export interface LabelPrintJob {
  id: Id;
  profile: PrinterProfile;
  status: PrintStatus;
  /** No computer has taken it yet. */
  dispatch_status?: 'WAITING_FOR_HOST';
  items: LabelPrintItem[];
  /** Of sheets that hold several labels. */
  pages?: LabelPrintPage[];
  products: { barcode: string; gid: number; name: string }[];
  /** What is known of the printer, or why nothing was sent, for the user; empty when all is well. */
  problem: string;
  /** Labels that are printed again: those of the first time couldn't be taken back from the print system. */
  earlier_may_come?: true;
  confirmation_sync_pending: boolean;
  result_sync_pending: boolean;
}

export const templateKinds = ['normal', 'promo', 'promo_plain'] as const;
export type TemplateKind = (typeof templateKinds)[number];

export interface LabelPrintBatch {
  batch_id: Id;
  /** A group that failed before it was sent is "RENDERED" again. */
  groups: { template_kind: TemplateKind; job_id: Id | null; job: LabelPrintJob | null; status: PrintStatus }[];
}

export interface LabelSelection {
  barcode: string;
  gid: number;
  /** The product's version that the label shows. */
  expected_version: string;
}

export interface PrintItem extends LabelSelection {
  /** 1 to 100. */
  copies: number;
}

export interface LabelProductRow extends InquiryRow {
  gid: number;
  /** Its label on the shelf is older than its price. */
  label_pending: boolean;
}

/** `query_id` and `total` are the same on every page. */
export interface LabelProductPage {
  query_id: Id;
  total: number;
  items: LabelProductRow[];
  next_cursor: string | null;
}

export interface LabelProductQuery {
  /** "2026-09-07T00:00:00-03:00": the products last changed from then on … */
  start_at: string;
  /** … and before this. */
  end_exclusive: string;
  /** Only those whose label waits. */
  pending_only: boolean;
  /** Looked for in the whole shop: the days count only without a text. */
  query: string;
  /** Without one, a category's code is found too. */
  search_mode?: CatalogSearchMode;
  cursor: string | null;
  limit: number;
}

export interface LabelCategory {
  code: string;
  name: string;
}

export interface SelectionRequest {
  query_id: Id;
  selected: string[];
  select_all: boolean;
}

/** The templates lie on the device: the server knows only the profile that was made from one. */
export const templateVersion = 'device';

/** Of one job. */
export const mostPrintedProducts = 500;

export interface PreviewRequest {
  profile_id: Id;
  profile_version: string;
  template_version_id: typeof templateVersion;
  items: PrintItem[];
}

export interface DesignPreviewRequest {
  profile_id: Id;
  profile_version: string;
  design_layout: LabelLayout;
  items: PrintItem[];
}

export interface LabelPreviewItem {
  product: { name: string };
  png_base64: string;
  error?: string;
  selection: { copies: number };
}

export interface LabelPreview {
  can_print: boolean;
  preview_sha256: Hash;
  items?: LabelPreviewItem[];
  pages?: { slots: LabelPrintPage['slots']; png_base64: string }[];
  /** Of a layout that is still being drawn: nothing can be printed from it. */
  is_reference?: true;
}

export type SubmitRequest = PreviewRequest & { request_id: Id; preview_sha256: Hash };

export interface ItemConfirmation {
  confirmation_id: Id;
  item_id: Id;
  /** In all. */
  confirmed_copies: number;
}

export interface PageConfirmation {
  confirmation_id: Id;
  slots: Id[];
}

/** All that has come out of the printer, in one go. */
export interface PaperConfirmation {
  confirmation_id: Id;
  items: Omit<ItemConfirmation, 'confirmation_id'>[] | { page_id: Id; slots: Id[] }[];
}

export interface ReprintRequest {
  request_id: Id;
  items: { item_id: Id; copies: number }[] | { page_id: Id; slots: Id[] }[];
}

/** What several kinds of labels are asked for with; each kind has a printer profile of its own. */
export interface BatchPreviewRequest {
  lines: (PrintItem & { template_kind: TemplateKind })[];
  /** The profile's id and version. */
  profile_by_kind: Partial<Record<TemplateKind, [id: Id, version: string]>>;
}

export interface BatchPreview {
  can_print: boolean;
  preview_sha256: Hash;
  groups: {
    template_kind: TemplateKind;
    paper: Pick<LabelPaper, 'width_mm' | 'height_mm'>;
    /** In all. */
    copies: number;
    items_preview: LabelPreviewItem[];
  }[];
}

export type BatchSubmitRequest = BatchPreviewRequest & { request_id: Id; preview_sha256: Hash };

/** Asks for the shop's ready layout of a kind: the same for the same question. */
export interface PresetRequest {
  template_kind: TemplateKind;
  width_mm: number;
  height_mm: number;
}

/** One label, drawn and printed without a preview: who saves a product has seen what it says. */
export type EditorJobRequest = PreviewRequest & { request_id: Id };

/** A label's dots: row by row, the highest bit first; 1 is white. */
export interface LabelDots {
  width: number;
  height: number;
  white_bits_base64: string;
}

/**
 * The phone's app takes a job to its printer. Until the result is told, the same `take_id` is answered with the same labels
 * again. Another one gets none: the phone must have lost its record, and the job is "DELIVERY_UNCERTAIN" from then on.
 */
export interface PhoneTake {
  take_id: Id;
}

export interface PhonePaper {
  job: LabelPrintJob;
  /**
   * In the order in which they come out; empty when there is nothing to print, and `job` says why. `item_id` is the `page_id`
   * of a sheet that holds several labels.
   */
  labels: (LabelDots & { item_id: Id; copies: number })[];
}

/**
 * What became of it at the printer; told as soon as there is a line, perhaps a day later, perhaps twice. Without labels the
 * phone says "FAILED_BEFORE_SUBMIT": a job whose take never arrived stays as it is.
 */
export interface PhoneResult {
  take_id: Id;
  status: 'SUBMITTED_TO_OS' | 'DELIVERY_UNCERTAIN' | 'FAILED_BEFORE_SUBMIT';
  /** For the user; empty when all is well. */
  problem: string;
  /** When the printer stopped on the way: products of whose labels nothing was sent. Nobody has to look for those. */
  unsent_items?: Id[];
}

/** All that a phone needs to draw a product's label by itself. */
export interface ImmediateLabelContext {
  scope: LabelPrintScope;
  server_now: Instant;
  profiles: PrinterProfile[];
  product: Record<string, unknown> & {
    barcode: string;
    gid: number;
    updated_at: string;
    _design_fields?: Record<string, unknown>;
    unit_data?: { tax_rate?: string; conversion_factor?: string; unit_name?: string };
  };
  /** By the code of the unit: its name as labels have it. */
  units: Record<string, { name?: string; tax_rate?: string; conversion_factor?: string; unit_name?: string }>;
  /** Whose rule the price to compare follows. */
  region?: LabelRegion | null;
  /** Percent by "category/subcategory". */
  tax_rates?: Record<string, string>;
}

/** A label that the phone drew and printed by itself. The same `save_request_id` may come again with what is known by then. */
export interface ImmediateLabelReport {
  save_request_id: Id;
  barcode: string;
  gid: number;
  printed_at: Instant;
  status: PhoneResult['status'];
  save_state: 'saving' | 'confirmed' | 'failed';
  saved_version: string | null;
}

/** The product's label came out of the phone: it needn't wait for the shop's computer any more. */
export interface PrintedOnPhone {
  target: 'computer';
  barcode: string;
  gid: number;
  expected_version: string;
  save_request_id: Id;
}

/** "when_printed": the paper isn't known to be out yet; the label leaves the list by itself once it is. */
export type PrintedOnPhoneReply = Omit<PrintedOnPhone, 'target'> & { result: 'removed' | 'when_printed' };

export const printedOnPhonePath = '/api/pos-label-baseline/printed';
export const labelPrintPath = '/api/label-print/';
/** What follows that path, by the page's name for it. */
export const labelPrintPaths = {
  scope: 'scope',
  targets: 'targets',
  profiles: 'profiles',
  categories: 'categories',
  products: 'products',
  selection: 'selection',
  preview: 'previews',
  design_preview: 'design-previews',
  submit: 'jobs',
  get: 'jobs/:job_id',
  job_preview: 'jobs/:job_id/preview',
  dispatch: 'jobs/:job_id/dispatch',
  confirm: 'jobs/:job_id/confirm',
  confirm_page: 'jobs/:job_id/pages/:page_id/confirm',
  confirm_paper: 'jobs/:job_id/confirm-paper',
  reprint: 'jobs/:job_id/reprint',
  mobile_preset: 'mobile-presets',
  batch_preview: 'batch-previews',
  batch_submit: 'batches',
  batch_get: 'batches/:batch_id',
  /** Before a group is sent. After "PRODUCT_CHANGED" somebody looks at the `job_preview` of its job, and it is asked again. */
  batch_prepare: 'batches/:batch_id/groups/:template_kind/prepare',
  batch_abandon: 'batches/:batch_id/groups/:template_kind/abandon',
  editor_job: 'editor-jobs',
} as const;

/** What the phone's app asks by itself, below the same path. */
export const phonePrintPaths = {
  take: 'jobs/:job_id/phone-take',
  result: 'jobs/:job_id/phone-result',
  immediateContext: 'immediate-context/:barcode',
  immediateReport: 'immediate-labels',
} as const;
/** Whose rules the unit prices on labels follow: those of the city of Buenos Aires, or the country's. */
export const labelRegions = ['CABA', 'NACIONAL'] as const;
export type LabelRegion = (typeof labelRegions)[number];

export interface LabelRegionChoice {
  /** Null: nobody has chosen yet. */
  region: LabelRegion | null;
}

/** Followed by a store's id and "/label-region". */
export const labelRegionPath = '/api/catalog/stores/';
export const printFontsPath = '/print-fonts/';
