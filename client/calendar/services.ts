declare global {
  interface Window {
    VarnoCalendar?: {
      /** Bears being called twice: the page hears the same click itself. */
      activate(): Promise<void>;
    };
  }
}

export {};
