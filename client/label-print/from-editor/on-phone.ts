/*
 * Prints one label of a just saved product on the Bluetooth printer connected to the phone, at
 * most once for each save. A record in the device's storage carries that promise: it is written
 * before a job is asked for, gets the job's id before the printer is called, and ends as accepted,
 * attention or failed. A later call that finds a record doesn't print; it settles what became of
 * the first. The job comes from the server in one step where the saved version is known, and
 * otherwise by way of a preview.
 */
import {
  type LabelPrintJob,
  type PrinterProfile,
  type PrintItem,
  templateVersion,
} from '../../../contract/label-print';
import { randomHex } from '../../core/bytes';
import type { CurrencyTest } from '../../core/current';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { editorConnection } from '../phone-connection/connection';
import { prepareEditorPrint } from '../phone-connection/preparation';
import type { PrintOutcome } from '../phone-port/actions';
import { immediateCall, UnansweredCall } from '../phone-port/calls';
import { isKindProfile, isPhonePrinter, isSameAddress } from '../phone-port/phone';
import { jobOutcome } from '../phone-port/printing';
import { withDefaultTemplate } from '../printers-form/template-profile';
import { isSheet } from '../printers-form/template-settings';
import type { EditorPrintContext, EditorPrintOptions, PrinterConnectionState } from '../services';
import { defaultPrinterId } from '../workbench-printer/default-printer';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';
import { type Guard, guardChoices } from './guard';
import { type EditorPrintRecord, keepRecord, noteRecord, readRecord, recordKey } from './records';
import { savedItem } from './saved-product';

const texts = {
  busy: '正在打印另一个价签。商品已保存，请稍后到打印里补打。',
  noRight: '这个账号不能打印价签。商品已保存。',
  notConnected: '打印机没有连接。商品已保存，请连接打印机后到打印里补打。',
  noSettings: '请先保存这台蓝牙打印机的标签设置',
  noTemplate: '还没有选默认模板。请到“打印”的“价签模板”里新建或选一个。',
  sheet: '默认模板是整张排版，打印机一次只能打一个价签。请换一个模板。',
  otherProduct: '这次保存已经打印过另一件商品，请到打印里核对。',
  printedBefore: '这次保存的价签打印过一次，但结果不清楚。请先核对纸张，需要时到打印里补打。',
  notPrintable: '这个价签现在不能打印，请到打印里检查打印设置。',
  connectionChanged: '打印机连接有变化，没有打印。请连接打印机后到打印里补打。',
  check: '打印机没有确认这张价签，请核对纸张。',
};

/** The printer has had the label, and doesn't say that it is out. */
export class LabelNotOut extends Error {}

/**
 * This way of printing doesn't set the page's busy flag, so it needs one of its own. It is set
 * before the first wait, and a second call fails at once instead of queueing.
 */
let isPrinting = false;

/** On the phone's own printer. */
export async function printOnPhone(
  barcode: string,
  isCurrent: CurrencyTest,
  options: EditorPrintOptions,
): Promise<boolean> {
  if (page.busy || isPrinting) throw new Error(texts.busy);
  isPrinting = true;
  try {
    // Without the await the finally block would run at once and open the door while the label is
    // still being printed.
    return await print(barcode, isCurrent, options);
  } finally {
    isPrinting = false;
  }
}

async function print(barcode: string, isCurrent: CurrencyTest, options: EditorPrintOptions): Promise<true> {
  const [context, connection] = await Promise.all([prepareEditorPrint(), editorConnection()]);
  const chosen = choosePrinter(context, connection);
  // Remembers the default template and printer as they are now. No wait lies between the choice
  // above and this line, so both saw the same default printer.
  const guard = guardChoices(isCurrent);
  guard();
  const item = await savedItem(barcode, options, guard);
  const key = recordKey(context.scope, item, options.saveRequestId);
  const before = readRecord(key);
  // A record in any state ends the call here, even "failed" or "new": the save has had its one
  // attempt.
  if (before) return settleEarlierPrint(key, before, item);
  const profile = await profileForTemplate(chosen, context, guard);
  const record: EditorPrintRecord = {
    version: 1,
    request_id: `editor-${randomHex()}`,
    barcode,
    gid: item.gid,
    state: 'new',
    spec: {
      profile_id: profile.id,
      profile_version: profile.version,
      template_version_id: templateVersion,
      items: [item],
    },
    updated_at: 0,
  };
  // Throws when the device can't store the record, and so before the server is asked for a job.
  keepRecord(key, record);
  const keep = (changes: Partial<EditorPrintRecord>) => keepRecord(key, record, changes);
  try {
    // Tells whether the item carries the version that the save named. If the save named none and
    // the lookup gave "now", they differ and the label goes by way of a preview.
    const isVersionKnown = options.savedProductVersion === item.expected_version;
    const { status, problem } = await printJob(record, profile, isVersionKnown, keep, guard);
    // The result of storing is ignored on purpose of order: the printer has answered by now, and a
    // full phone can't undo that. The record in memory changes too, which the catch below relies
    // on.
    noteRecord(key, record, { status, state: isOut(status) ? 'accepted' : 'attention' });
    if (!isOut(status)) throw new LabelNotOut(problem || texts.check);
  } catch (error) {
    // Still "new" means that no outcome was noted. A label that isn't out is already at
    // "attention" and keeps that state.
    if (record.state === 'new') noteRecord(key, record, { state: 'failed', error: errorMessage(error) });
    throw error;
  }
  return true;
}

/**
 * A throw here would stop the print even where a single fitting profile leaves no doubt.
 */
function readDefaultId(): string {
  try {
    return defaultPrinterId();
  } catch {
    // A damaged record names none.
    return '';
  }
}

function choosePrinter({ scope, profiles }: EditorPrintContext, connection: PrinterConnectionState): PrinterProfile {
  if (!scope.can_print) throw new Error(texts.noRight);
  if (!connection.connected) throw new Error(texts.notConnected);
  // Only profiles for the very printer that is connected count, whatever the default says.
  const fitting = profiles.filter(
    (profile) =>
      profile.can_print &&
      isPhonePrinter(profile, scope) &&
      isSameAddress(profile.bluetooth_address, connection.address ?? ''),
  );
  const defaultId = readDefaultId();
  // A kind profile is used if it is the default, but isn't picked as the lone candidate. One kind
  // profile and one ordinary one therefore give the ordinary one; two ordinary ones without a
  // fitting default give an error.
  const [only, another] = fitting.filter((profile) => !isKindProfile(profile));
  const chosen = fitting.find(({ id }) => id === defaultId) ?? (another ? undefined : only);
  if (!chosen) throw new Error(texts.noSettings);
  return chosen;
}

/** The device printed for this save before. If nobody heard what became of it, the phone's app may know by now. */
async function settleEarlierPrint(key: string, record: EditorPrintRecord, { barcode, gid }: PrintItem): Promise<true> {
  // The key is made from the save's name where there is one, so the product has to be compared
  // separately.
  if (record.barcode !== barcode || record.gid !== gid) throw new Error(texts.otherProduct);
  if (record.state === 'accepted') return true;
  const { job_id } = record;
  // Without a job id there is nothing to ask for, and a phone that fails to answer counts as not
  // knowing. Both end in the request to check the paper, not in another print.
  const job = job_id && (await immediateCall('print_status', { job_id }).catch(() => null));
  if (!job || !isOut(job.status)) throw new Error(texts.printedBefore);
  noteRecord(key, record, { state: 'accepted', status: job.status });
  return true;
}

const isOut = (status: LabelPrintJob['status']): boolean =>
  status === 'SUBMITTED_TO_OS' || status === 'CONFIRMED_PRINTED';

const replace = (profiles: readonly PrinterProfile[], saved: PrinterProfile): PrinterProfile[] =>
  profiles.map((profile) => (profile.id === saved.id ? saved : profile));

/** The printer prints what this device prints with. */
async function profileForTemplate(
  stored: PrinterProfile,
  context: EditorPrintContext,
  guard: Guard,
): Promise<PrinterProfile> {
  const template = window.VarnoLabelTemplates?.getDefault();
  if (!template) throw new Error(texts.noTemplate);
  if (isSheet(template.design_layout)) throw new Error(texts.sheet);
  const wanted = withDefaultTemplate(stored);
  // The same object back means that nothing differs, and saves a request.
  if (wanted === stored) return stored;
  const saved = await callLabelPrintApi('save_profile', { profile: wanted, expected_version: stored.version });
  // Comes before the shared profiles are changed: the answer mustn't land on a page that has moved
  // on to another account.
  guard();
  // Each holder of the old profile gets the new one, since its version goes along with the next
  // save or job.
  context.profiles = replace(context.profiles, saved);
  page.profiles = replace(page.profiles, saved);
  if (page.profile?.id === saved.id) page.profile = saved;
  if (!saved.can_print) throw new Error(saved.blocked_reason || texts.notPrintable);
  return saved;
}

/**
 * Throws when the change can't be stored, which stops the print at that point.
 */
type Keep = (changes: Partial<EditorPrintRecord>) => void;

async function printJob(
  record: EditorPrintRecord,
  profile: PrinterProfile,
  isVersionKnown: boolean,
  keep: Keep,
  guard: Guard,
): Promise<PrintOutcome> {
  guard();
  // Null, whether the version is unknown or the server lacks this request, leads to the preview.
  const editorJob = isVersionKnown ? await submitEditorJob(record) : null;
  const job = editorJob ?? (await submitPreviewed(record, profile, keep, guard));
  // From here on a repeated call can ask the phone about this job, even if this one never hears
  // the end.
  keep({ job_id: job.id });
  // The last moment to stop: after this the label goes to the printer without another look at the
  // page.
  guard();
  const isSamePrinter =
    job.profile.target_kind === 'ANDROID_BLUETOOTH' &&
    isSameAddress(job.profile.bluetooth_address, profile.bluetooth_address);
  if (!isSamePrinter) throw new Error(texts.connectionChanged);
  // The action has to match the way in which the job was made.
  return sendToPrinter(editorJob ? 'print_editor_job' : 'print', job.id);
}

/** Null where the server only prints what was previewed. */
async function submitEditorJob({ request_id, spec }: EditorPrintRecord): Promise<LabelPrintJob | null> {
  try {
    return await callLabelPrintApi('editor_job', { request_id, ...spec });
  } catch (error) {
    // These two mean that the server doesn't offer the request. Anything else, such as 409 for a
    // changed product, ends the print.
    if (errorStatus(error) === 404 || errorStatus(error) === 405) return null;
    throw error;
  }
}

async function submitPreviewed(
  { request_id, spec }: EditorPrintRecord,
  { bluetooth_address }: PrinterProfile,
  keep: Keep,
  guard: Guard,
): Promise<LabelPrintJob> {
  const { can_print, preview_sha256 } = await callLabelPrintApi('preview', spec);
  guard();
  if (!can_print) throw new Error(texts.notPrintable);
  // The connection was read before several waits, so the printer is asked again before a job is
  // made for it.
  const printer = await immediateCall('status');
  guard();
  const isConnected = printer.phase === 'connected' && isSameAddress(printer.bluetooth_address, bluetooth_address);
  if (!isConnected) throw new Error(texts.connectionChanged);
  // Replaces the spec in the record, not the one taken apart above; that is why the hash is added
  // once more below.
  keep({ spec: { ...spec, preview_sha256 } });
  return callLabelPrintApi('submit', { request_id, ...spec, preview_sha256 });
}

/** A screen that grows dark ends the wait, not the print. */
async function sendToPrinter(action: 'print' | 'print_editor_job', job_id: LabelPrintJob['id']): Promise<PrintOutcome> {
  try {
    return await immediateCall(action, { job_id });
  } catch (error) {
    // No answer doesn't mean no label. The job is asked about instead of being sent again.
    if (error instanceof UnansweredCall) return jobOutcome(job_id);
    throw error;
  }
}
