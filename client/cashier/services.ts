export interface CashierAttendance {
  /** Ends the work session that runs on this device, if one does. */
  end(reason: 'logout'): Promise<void>;
}

declare global {
  interface Window {
    VarnoCashierAttendance?: CashierAttendance;
  }
}
