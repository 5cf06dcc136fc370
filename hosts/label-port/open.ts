/*
 * Opens the port through which a page reaches the phone's label printers. Each message names an
 * action, which is looked up in a table and passed on to the connection, the server's print jobs
 * or the immediate labels. Jobs and immediate labels share one connection, so they print over the
 * same line, and both get the signal that ends with the page.
 */
import type { HostPort } from '../../client/core/host/bridges';
import type { ImmediateLabelReport, ItemConfirmation } from '../../contract/label-print';
import type { LabelPrinter } from '../label-printers/label-printer';
import { labelPrinters } from '../label-printers/nearby';
import { openPort, type PortRequest } from '../port';
import { PrinterConnection } from './connection';
import { type DrawnLabel, ImmediateLabels } from './immediate';
import { type OfJob, PhoneJobs } from './jobs';

/**
 * The fields of all actions in one type. A message brings those that its own action needs, so a
 * handler should read no others.
 */
type LabelRequest = PortRequest &
  OfJob &
  ItemConfirmation &
  Pick<ImmediateLabelReport, 'save_request_id' | 'save_state' | 'saved_version'> & { label: DrawnLabel };

/** The phone's label printers. `life` ends with the page. */
export function openLabelPort(
  printers: readonly LabelPrinter[] = labelPrinters,
  life: AbortSignal = new AbortController().signal,
): HostPort {
  const connection = new PrinterConnection(printers);
  const jobs = new PhoneJobs(connection, life);
  const immediate = new ImmediateLabels(connection, life);

  // The keys are the words that pages send; renaming one here breaks the callers.
  const actions: Readonly<Record<string, (request: LabelRequest) => unknown>> = {
    status: () => connection.status(),
    label_connection_status: () => connection.status(),
    scan: ({ mode }) => connection.search(mode),
    connect: ({ device_id }) => connection.connect(device_id),
    label_connect_saved: ({ bluetooth_address }) => connection.connect(bluetooth_address),
    label_start_builtin: () => connection.connectBuiltin(),
    cancel: () => connection.stop(),
    disconnect: () => connection.disconnect(),
    save: ({ device_id }) => connection.prefer(device_id),
    clear: () => connection.prefer(''),
    // The line stays: the next label needs it.
    release: () => null,
    // Same call as for cancel, but its result is dropped, so the page gets no state back.
    stop: () => void connection.stop(),
    label_leave: () => void connection.stop(),

    label_recover_builtin: ({ id, default_kind, bluetooth_address }) =>
      connection.recover(id, default_kind, bluetooth_address),
    label_cancel_recovery: ({ recovery_id }) => connection.cancelRecovery(recovery_id),
    label_discard_builtin_standby: () => connection.discardStandby(),
    label_standby_snapshot: ({ resource_id }) => immediate.snapshot(resource_id),

    print: ({ resource_id, job_id }) => jobs.print({ resource_id, job_id }),
    print_status: ({ resource_id, job_id }) => jobs.status({ resource_id, job_id }),
    print_editor_job: ({ resource_id, job_id }) => jobs.printFromEditor({ resource_id, job_id }),
    // The fields are picked one by one because confirm passes on whatever is left besides the two
    // ids: an extra field of the message would end up in the question to the server and in the
    // phone's record.
    confirm: ({ resource_id, job_id, confirmation_id, item_id, confirmed_copies }) =>
      jobs.confirm({ resource_id, job_id, confirmation_id, item_id, confirmed_copies }),

    // JSON may bring the barcode as a number, and the rest works with text.
    label_prepare_immediate: ({ resource_id, barcode }) => immediate.prepare(resource_id, String(barcode)),
    label_print_immediate: ({ resource_id, label }) => immediate.print(resource_id, label),
    label_mark_immediate_save: ({ save_request_id, save_state, saved_version }) =>
      immediate.mark(save_request_id, { save_state, saved_version }),
  };

  return openPort((request) => {
    const action = actions[String(request.action)];
    if (!action) throw new Error('演示环境里的打印机不能执行这个操作');
    return action(request as LabelRequest);
  });
}
