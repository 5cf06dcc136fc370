import type { CashierDeletionEvent } from '../../contract/cashier';
import type { CashierEntryResult } from '../../contract/checkout';
import type { Id } from '../../contract/values';
import type { CheckoutApi } from '../checkout/services';
import type { CurrencyTest } from '../core/current';
import type { ScopedIdentity } from '../core/identity';
import type { HardwareScan } from '../inquiry/services';

/** Who works at this device, and since when: the shop is told every 45 seconds. */
export interface CashierAttendance {
  /** Changes whenever a work session is ended. */
  generation(): number;
  start(
    entry: CashierEntryResult,
    session: { api: CheckoutApi; scope: () => ScopedIdentity; expectedScope: ScopedIdentity; generation?: number },
  ): void;
  /** Ends the work session that runs on this device, if one does. */
  end(reason: 'logout'): Promise<void>;
}

/** What cashiers took out of an order, kept on this device until the shop has it. */
export interface CashierDeletions {
  /** Answers the key that it waits under. */
  enqueue(scope: ScopedIdentity, event: CashierDeletionEvent): Promise<string>;
  discard(key: string): Promise<void>;
  flush(scope: ScopedIdentity, api: CheckoutApi, isCurrent?: CurrencyTest): Promise<void>;
}

/** The cash that the shop puts into a drawer when a shift begins. */
export interface OpeningCash {
  /** Fills the field, unless somebody has typed into it; answers whether it did. */
  applyDefault(field: HTMLInputElement | null | undefined, resourceId: Id, isCurrent?: CurrencyTest): Promise<boolean>;
}

/** The panel that asks for an administrator's password, which may be printed as a barcode. */
export interface AdminAuthorizationPassword {
  /** False while it isn't open: then the code is meant for somebody else. */
  receiveScan(scan: HardwareScan): boolean;
}

/** The phone's copies of what the older point of sale knows. Its settings pages bring it; without them there are none. */
export interface MappedSettingsBackup {
  refresh(): Promise<MappedSettingsBackupResult>;
}

export interface MappedSettingsBackupResult {
  complete: boolean;
  customers: boolean;
  surcharges: boolean;
}

declare module '../core/services' {
  interface Services {
    /** Reads the page of cashiers, which is on screen. */
    loadCashiers(): Promise<void>;
  }
}

declare global {
  interface Window {
    VarnoAdminAuthorizationPassword?: AdminAuthorizationPassword;
    VarnoCashierAttendance?: CashierAttendance;
    VarnoCashierDeletions?: CashierDeletions;
    VarnoCashFloat?: OpeningCash;
    VarnoMappedSettingsBackup?: MappedSettingsBackup;
  }
}
