/** What the shop's Mercado Pago accounts took, and what says so aloud. */

/** The page with the payments. */
export interface MPBroadcast {
  /** Reads the payments anew; in the background without saying so. Failures are shown, not thrown. */
  readonly load: (background?: boolean) => Promise<void>;
  /** Ends everything that runs for it: the feed, what is being said, the small window. */
  readonly close: () => void;
}

declare global {
  interface Window {
    VarnoMPBroadcast?: MPBroadcast;
  }
}

declare module '../core/services' {
  interface Services {
    /** Shows the payments. */
    openPaymentNotices(): Promise<void>;
  }
}
