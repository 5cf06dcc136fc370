import type { MPPaymentRecord } from '../../contract/payment-notices';

/**
 * What the rooms of the payments call of those that stand beside or above them. Requests, the query, the banner and the
 * formats stand in `console-state/`, which everyone imports.
 */

/** What can be said of a payment; the sound test has made up the rest. */
export type SpokenPayment = Partial<MPPaymentRecord>;

declare module '../core/services' {
  interface Services {
    /** Forgets all that is known of the payments and shows why: another shop, or a right that was taken away. */
    resetConsole(reason?: string): void;
    /** Begins anew when the page works for another account or shop by now. */
    checkConsoleScope(): void;
    /** Draws what is known. */
    renderConsoleView(): void;
    /** Listens for changes, as long as somebody wants to hear of them. */
    scheduleChangeFeed(): void;
    openPaymentDetail(merchantId: string, id: string): Promise<void>;

    /** Takes the announcement settings of the present scope into the console's state. */
    loadNoticeSettings(): void;
    /** Somebody has chosen, on this device and for the present scope, that payments are announced. */
    hasSavedAnnouncements(): boolean;
    /** `byHand`: the user asked for it, so a refusal is shown. */
    announcePayment(payment: SpokenPayment, byHand?: boolean): void;
    stopAnnouncements(): void;
    /** Unsaved edits are kept where the settings stand in `content` already. */
    renderNoticeSettings(content: HTMLElement): void;

    /** Asks the provider for the official records of the chosen dates. */
    syncOfficialRecords(byHand?: boolean): Promise<void>;
    renderReconcileView(content: HTMLElement): void;
    /** What was found belongs to another scope. */
    forgetReconcileResults(): void;
    updateMiniWindow(): void;
    /** Leaves the reason in the window, for as long as it can be seen. */
    closeMiniWindow(reason?: string): void;
  }
}
