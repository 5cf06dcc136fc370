/*
 * Lets tests use label printing through the server's own paths, as a visitor would, and look at
 * what it left on disk. `LabelPerson` wraps a visitor, and its methods build on one another: a
 * saved profile and selected items go into a preview, the preview gives the request to submit, and
 * the submitted job's id serves for whatever follows. Two functions go past the server and read
 * the demonstration printer's folder or change a store's database directly.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { type DetailedProduct, editorPaths } from '../../contract/editor';
import { inquiryPaths } from '../../contract/inquiry';
import {
  type LabelPreview,
  type LabelPrintJob,
  type LabelPrintScope,
  type LabelProductPage,
  type LabelSelection,
  labelPrintPaths,
  type PrinterProfile,
  type PrintItem,
  type PrintTarget,
  type ProfileDraft,
  labelPrintPath as path,
  type SubmitRequest,
} from '../../contract/label-print';
import { demoResource } from '../demo';
import type { Answer, TestShop, Visitor } from '../shop-under-test';

export const labelPaper: ProfileDraft['paper'] = {
  ...{ width_mm: 60, height_mm: 40, margin_mm: 1, dpi: 203, orientation: 'portrait', detection: 'gap', gap_mm: 2 },
};

/** Somebody at the print page: each function is one thing that the page asks. */
export class LabelPerson {
  constructor(readonly visitor: Visitor) {}

  get<Reply>(at: string): Promise<Answer<Reply>> {
    return this.visitor.get(path + at);
  }

  post<Reply>(at: string, body: unknown): Promise<Answer<Reply>> {
    return this.visitor.post(path + at, body);
  }

  products(query: Readonly<Record<string, string>> = {}): Promise<Answer<LabelProductPage>> {
    // A range wide enough that dates leave out no product made in a test. `query` is spread last,
    // so a test can narrow any of these defaults, as `waiting` does with `pending_only`.
    const all = { start_at: '2020-01-01T00:00:00-03:00', end_exclusive: '2100-01-01T00:00:00-03:00', query: '' };
    const given = new URLSearchParams({ ...all, pending_only: 'false', limit: '200', ...query });
    return this.get(`${labelPrintPaths.products}?${given}`);
  }

  async waiting(): Promise<string[]> {
    return (await this.products({ pending_only: 'true' })).body.items.map(({ barcode }) => barcode);
  }

  async select(barcodes: readonly string[], copies = 1): Promise<PrintItem[]> {
    const selection = { query_id: '', selected: barcodes, select_all: false };
    const { body } = await this.post<{ items: LabelSelection[] }>(labelPrintPaths.selection, selection);
    // The server's answer knows no number of copies; the same number is put on all items here.
    return body.items.map((item) => ({ ...item, copies }));
  }

  async saveProfile(
    change: Partial<ProfileDraft> = {},
    expected: string | null = null,
  ): Promise<Answer<PrinterProfile>> {
    const { targets } = (await this.get<{ targets: PrintTarget[] }>(labelPrintPaths.targets)).body;
    // The defaults let a profile be sent even when there is no target, or one without queues: the
    // id is then empty and the queue is called "Zebra". Whether such a profile is accepted is for
    // the server to say.
    const [{ id = '', queues = [] } = {}] = targets;
    const profile = {
      ...{ id: 'printer-1', target_kind: 'WINDOWS_QUEUE', target_device_id: id, protocol: 'WINDOWS_GDI' },
      ...{ queue_name: queues[0]?.name ?? 'Zebra', paper: labelPaper, fonts: { name: 9, price: 20, specification: 7 } },
      ...change,
    };
    return this.visitor.send('PUT', path + labelPrintPaths.profiles, { profile, expected_version: expected });
  }

  /** Of a printer on the belt, connected to the phone that this person holds. */
  async savePhoneProfile(change: Partial<ProfileDraft> = {}): Promise<PrinterProfile> {
    const { device_id } = (await this.get<LabelPrintScope>(labelPrintPaths.scope)).body;
    const belt = { target_kind: 'ANDROID_BLUETOOTH', target_device_id: device_id, queue_name: '' } as const;
    const printer = { id: 'belt', protocol: 'TSPL', bluetooth_address: 'AA:BB:CC:DD:EE:01' } as const;
    // `change` comes last, so a test can override even what makes this a phone's printer.
    return (await this.saveProfile({ ...belt, ...printer, ...change })).body;
  }

  /** The answer, and what the page sends to print what it shows. */
  async preview(
    { id: profile_id, version: profile_version }: PrinterProfile,
    items: readonly PrintItem[],
  ): Promise<{ answer: Answer<LabelPreview>; request: SubmitRequest }> {
    const spec = { profile_id, profile_version, template_version_id: 'device' as const, items: [...items] };
    const answer = await this.post<LabelPreview>(labelPrintPaths.preview, spec);
    // A new id for each preview. Whoever submits the returned request twice sends the same id
    // twice, as a page does that repeats itself; for a second job, preview again.
    const request_id = `label-${randomUUID()}`;
    return { answer, request: { request_id, ...spec, preview_sha256: answer.body.preview_sha256 } };
  }

  submit(request: SubmitRequest): Promise<Answer<LabelPrintJob>> {
    return this.post(labelPrintPaths.submit, request);
  }

  /** A job that can be sent to the printer. */
  async newJob(profile: PrinterProfile, barcodes: readonly string[], copies = 1): Promise<LabelPrintJob> {
    // The order is fixed: a preview needs the selected items, and a submission needs the hash that
    // the preview answered.
    const { request } = await this.preview(profile, await this.select(barcodes, copies));
    return (await this.submit(request)).body;
  }

  ofJob<Reply = LabelPrintJob>(
    action: 'dispatch' | 'confirm' | 'reprint',
    id: string,
    body: unknown = {},
  ): Promise<Answer<Reply>> {
    return this.post(labelPrintPaths[action].replace(':job_id', id), body);
  }

  job(id: string): Promise<Answer<LabelPrintJob>> {
    return this.get(labelPrintPaths.get.replace(':job_id', id));
  }

  /** Changes a product as the editor does. */
  async change(barcode: string, values: object): Promise<void> {
    // Read first, because the change must name the `updated_at` that it starts from.
    const read = await this.visitor.post<{ items: DetailedProduct[] }>(inquiryPaths.batchRead, { barcodes: [barcode] });
    const [{ updated_at = '' } = {}] = read.body.items;
    const version = { expected_updated_at: updated_at, request_id: `${barcode} ${updated_at}` };
    // `version` is spread last, so `values` can't replace the expected time or the request's id.
    const { status } = await this.visitor.send('PATCH', editorPaths.product + barcode, { ...values, ...version });
    if (status !== 200) throw new Error(`${barcode} could not be changed.`);
  }
}

/** What the demonstration printer has put out. */
export function sheetsOf({ dataDir }: TestShop): string[] {
  // The folder comes into being with the first print, so an absent one means that nothing has been
  // printed. Other failures to read it also give an empty list.
  try {
    return readdirSync(join(dataDir, 'paper'));
  } catch {
    return [];
  }
}

/**
 * Opens a connection of its own to the store's file, so the SQL takes effect without any request
 * to the server. The store's file must exist already or SQLite begins an empty one.
 */
export function changeStore({ dataDir }: TestShop, sql: string, resource = demoResource): void {
  const db = new BetterSqlite3(`${dataDir}/stores/${resource}.db`);
  db.exec(sql);
  db.close();
}
