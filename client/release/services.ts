declare global {
  interface Window {
    VarnoTutorial?: { activatePage(): void };
  }
}

declare module '../core/services' {
  interface Services {
    loadClientVersionInfo(options?: { manual?: boolean }): Promise<void>;
  }
}
