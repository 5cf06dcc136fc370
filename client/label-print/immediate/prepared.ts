/*
 * Keeps one preparation in memory, for one product at a time, so that a label can be drawn without
 * asking the phone again. prepare fills it through prepareProduct, which gathers context,
 * template, connection and printer profile and stores them with take. mode and localPreparation
 * read it back through preparedFor, which turns it down once the key, the age or the chosen
 * template or printer no longer fits. A failed run leaves its message for preparationError.
 */
import type { LabelTemplate } from '../../../contract/label-layout';
import type { ImmediateLabelContext, PrinterProfile } from '../../../contract/label-print';
import { isAndroidApp } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { editorForm } from '../../core/navigation/product-editor';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { readText } from '../../core/storage';
import { isBarcode } from '../../core/values/barcode';
import type { PrintableBand } from '../drawing/label';
import type { ImmediateLabel } from '../page-drawing/services';
import { editorConnection } from '../phone-connection/connection';
import { prepareEditorPrint } from '../phone-connection/preparation';
import { hasPhonePort, immediateCall } from '../phone-port/calls';
import type { LabelMode, PrinterConnectionState } from '../services';
import { defaultPrinterKey } from '../workbench-state/stored';
import { chooseProfile } from './printer-choice';

/** What the open product's label is drawn and printed with: read while somebody types the new price. */

const freshMs = 60_000;
/**
 * Older than freshMs, a preparation is renewed by prepare but can still be printed from. At 90
 * seconds a new run starts while localPreparation goes on returning the old one; at 240 seconds it
 * returns null.
 */
const usableMs = 240_000;
const builtin = { driver: 'sunmi_builtin_58', rollMm: 58, band: { left_mm: 5, right_mm: 53 } };
const texts = {
  otherProduct: '商品已经换了，请重新准备打印。',
  notConnected: '打印机没有连接，请检查打印机。',
  noProfile: '这台打印机还没有设置，请先到打印里设置。',
};

interface Preparation {
  /** The database, the way there, the account and the product. */
  key: string;
  /** By the page's own clock, in milliseconds. */
  at: number;
  templateStamp: string;
}

/** The phone draws and prints the label by itself. */
export interface LocalPreparation extends Preparation {
  mode: 'local';
  context: ImmediateLabelContext;
  profile: PrinterProfile;
  template: LabelTemplate;
  printable: PrintableBand | null;
  printerStamp: string;
}

type Prepared = LocalPreparation | (Preparation & { mode: 'legacy' });

let prepared: Prepared | null = null;
let running: { key: string; result: Promise<boolean> } | null = null;
let lastError = '';

export const preparationError = (): string => lastError;

const keyOf = (barcode: string): string => `${services.posProductMetadataCacheKey()}|${barcode}`;
const defaultTemplate = (): LabelTemplate | null => window.VarnoLabelTemplates?.getDefault() ?? null;
const stampOf = (template: LabelTemplate | null): string => JSON.stringify(template);
const printerStamp = ({ scope }: ImmediateLabelContext): string => readText(defaultPrinterKey(scope));

export const isAvailable = (): boolean => isAndroidApp() && hasPhonePort() && window.VarnoImmediateLabel !== undefined;

/** Another template or another printer may have been chosen since. */
export const isValid = (preparation: Prepared): boolean =>
  preparation.templateStamp === stampOf(defaultTemplate()) &&
  (preparation.mode === 'legacy' || preparation.printerStamp === printerStamp(preparation.context));

function preparedFor(barcode: string, longestMs: number): Prepared | null {
  // The key comes first: with nothing prepared it is undefined, matches no string and ends the
  // test before prepared.at is read.
  const isUsable = prepared?.key === keyOf(barcode) && performance.now() - prepared.at < longestMs && isValid(prepared);
  return isUsable ? prepared : null;
}

export function mode(barcode: string): LabelMode {
  // "preparing" also covers a preparation that failed or grew too old, not just one under way.
  return isAvailable() ? (preparedFor(barcode, usableMs)?.mode ?? 'preparing') : 'legacy';
}

/** Null while the phone can't print this product's label by itself. */
export function localPreparation(barcode: string): LocalPreparation | null {
  const preparation = isAvailable() ? preparedFor(barcode, usableMs) : null;
  return preparation?.mode === 'local' ? preparation : null;
}

/**
 * Each call replaces the error along with the preparation, so a success clears the last message.
 * invalidate passes lastError back in to keep it.
 */
function take(preparation: Prepared | null, error = ''): void {
  prepared = preparation;
  lastError = error;
  window.VarnoAndroidProductActions?.sync();
}

export const invalidate = (): void => take(null, lastError);

export async function warmFonts(): Promise<boolean> {
  const template = defaultTemplate();
  return isAvailable() && template !== null && (await window.VarnoImmediateLabel?.prepare(template)) === true;
}

export function prepare(barcode: string): Promise<boolean> {
  const { VarnoImmediateLabel: drawing } = window;
  if (!isAvailable() || !drawing || !isBarcode(barcode)) return Promise.resolve(false);
  const known = preparedFor(barcode, freshMs);
  if (known) return Promise.resolve(known.mode === 'local');
  const key = keyOf(barcode);
  // Calls for the same key share one run. Another key takes over the slot without stopping the
  // older run, whose end then finds itself replaced and changes nothing.
  if (running?.key === key) return running.result;
  const own = { key, result: prepareProduct(barcode, drawing) };
  running = own;
  own.result.then(
    () => end(own),
    (error: unknown) => end(own, error),
  );
  return own.result;
}

/** What goes wrong for a product that was left doesn't concern the one that followed. */
function end(run: NonNullable<typeof running>, error?: unknown): void {
  if (running !== run) return;
  running = null;
  // A failed renewal keeps what is already there for the same product, usable until its own age
  // runs out; a preparation for another key is dropped.
  if (error !== undefined) take(prepared?.key === run.key ? prepared : null, errorMessage(error));
}

async function prepareProduct(barcode: string, drawing: ImmediateLabel): Promise<boolean> {
  const key = keyOf(barcode);
  const check = () => {
    // The key is worked out anew at each check, so a change of database or account fails it too.
    // Without an open editor the asked barcode stands in, and only that other part can differ.
    if (keyOf(editorForm()?.dataset.barcode || barcode) !== key) throw new Error(texts.otherProduct);
  };
  const asked = immediateCall('label_prepare_immediate', { barcode });
  // Runs beside the phone's answer to save time. Its failure is ignored here because
  // drawing.prepare is awaited later, where an error does count.
  warmFonts().catch(() => {});
  let context = await asked;
  // Its templates say what a label looks like.
  await areaReady('label-design').catch(() => {});
  check();
  window.VarnoLabelTemplates?.refresh(context.scope, false);
  const template = defaultTemplate();
  // Stamped before the waiting below: if the default template changes meanwhile, isValid refuses
  // the stored result from the start.
  const common = { key, templateStamp: stampOf(template) };
  if (!template || !canDraw(drawing, template, context)) {
    // Storing "legacy" makes mode answer with it instead of "preparing", and spares another run
    // while it is fresh.
    take({ ...common, mode: 'legacy', at: performance.now() });
    return false;
  }
  const [connection] = await Promise.all([editorConnection(), drawing.prepare(template)]);
  if (!connection.connected) throw new Error(texts.notConnected);
  if (!chooseProfile(context, connection) && connection.driver === builtin.driver) {
    // A handheld out of the box: its printer gets its settings now.
    await prepareEditorPrint();
    // The profiles are part of the context, so it has to be asked for again before the second
    // choice can find the new one. With any other driver a missing profile ends in the error
    // below.
    context = await immediateCall('label_prepare_immediate', { barcode });
  }
  const profile = chooseProfile(context, connection);
  if (!profile) throw new Error(texts.noProfile);
  // Nothing is awaited between this check and take, so the product can't change before the
  // preparation is stored.
  check();
  const printable = printableBand(connection, template);
  take({
    ...{ ...common, mode: 'local', at: performance.now(), context, profile, template, printable },
    printerStamp: printerStamp(context),
  });
  return true;
}

/** Pages that aren't served over a secure connection can't tell one label from another. */
function canDraw(drawing: ImmediateLabel, template: LabelTemplate, context: ImmediateLabelContext): boolean {
  if (!isSecureContext || !drawing.supports(template)) return false;
  // A trial with no edits, just to learn which fields the context can fill. One field object
  // without a value sends the whole template to "legacy"; a template without objects passes.
  const fields = drawing.fields(context, {}, context.server_now);
  return (template.design_layout?.objects ?? []).every(
    (object) => object.type !== 'field' || fields[object.field ?? ''] !== undefined,
  );
}

/**
 * A 58 mm template on the built-in driver gets the band from 5 to 53 mm; a 40 mm one, or another
 * driver, gets null.
 */
const printableBand = ({ driver }: PrinterConnectionState, { width }: LabelTemplate): PrintableBand | null =>
  driver === builtin.driver && width === builtin.rollMm ? builtin.band : null;
