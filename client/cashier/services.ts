import type { HardwareScan } from '../inquiry/services';

export interface CashierAttendance {
  /** Ends the work session that runs on this device, if one does. */
  end(reason: 'logout'): Promise<void>;
}

/** The panel that asks for an administrator's password, which may be printed as a barcode. */
export interface AdminAuthorizationPassword {
  /** False while it isn't open: then the code is meant for somebody else. */
  receiveScan(scan: HardwareScan): boolean;
}

declare global {
  interface Window {
    VarnoAdminAuthorizationPassword?: AdminAuthorizationPassword;
    VarnoCashierAttendance?: CashierAttendance;
  }
}
