import type {
  ImmediateLabelContext,
  ImmediateLabelReport,
  ItemConfirmation,
  LabelPrintJob,
  LabelPrintScope,
  PrinterProfile,
  PrintStatus,
} from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import type { PrinterState } from '../../core/host/bridges';

/** Which printer the phone is to hold ready: its own, one that it reaches by Bluetooth, or none of them. */
export interface DefaultPrinterKind {
  default_kind: 'builtin' | 'external' | 'bluetooth';
  bluetooth_address: string;
}

interface OfJob {
  job_id: Id;
}

interface OfRecovery {
  recovery_id: Id;
}

/** What the phone's app gives the printer until the server has answered. */
export interface StandbySnapshot {
  scope: LabelPrintScope;
  profiles: PrinterProfile[];
}

export interface PrintOutcome {
  status: PrintStatus;
  /** For the user: "打印机缺纸，没有打印。"; empty when all is well. */
  problem: string;
}

/** What each action of the phone's app is asked with, and what it answers. */
export interface PhoneActions {
  status: [object, PrinterState];
  label_connection_status: [object, PrinterState];
  scan: [{ mode: PrinterState['mode'] }, PrinterState];
  connect: [{ device_id: Id }, PrinterState];
  label_connect_saved: [{ bluetooth_address: string }, PrinterState];
  label_start_builtin: [DefaultPrinterKind, PrinterState];
  label_recover_builtin: [DefaultPrinterKind, PrinterState];
  label_cancel_recovery: [OfRecovery, unknown];
  label_discard_builtin_standby: [object, unknown];
  label_standby_snapshot: [OfRecovery, StandbySnapshot];
  label_leave: [object, unknown];
  print: [OfJob, LabelPrintJob];
  print_status: [OfJob, LabelPrintJob];
  print_editor_job: [OfJob, PrintOutcome];
  confirm: [OfJob & ItemConfirmation, { confirmation_sync_pending: boolean; all_confirmed: boolean }];
  label_prepare_immediate: [{ barcode: string }, ImmediateLabelContext];
  label_print_immediate: [{ label: object }, PrintOutcome];
  label_mark_immediate_save: [Pick<ImmediateLabelReport, 'save_request_id' | 'save_state' | 'saved_version'>, unknown];
}

export type PhoneAction = keyof PhoneActions;
