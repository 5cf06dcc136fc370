/** The scanner that a handheld terminal has built in. */
interface StandIn {
  /**
   * Pulls its trigger before a code: `await standIn.scan('7793017017545')` in the console or in a test. True when the
   * page took the code. `type` is what the terminal calls the kind of code, such as "EAN-13" or "QR".
   */
  scan(value: string, type?: string): Promise<boolean>;
}

declare global {
  interface Window {
    /** What a person does with the device itself. */
    standIn?: StandIn;
  }
}

const typesByLength: Readonly<Record<number, string>> = { 8: 'EAN-8', 12: 'UPC-A', 13: 'EAN-13' };

export const scanner: StandIn = {
  async scan(value, type = typesByLength[value.length] ?? 'CODE-128') {
    return (await window.VarnoSunmiHandheld?.receiveHardwareScan({ value, type })) ?? false;
  },
};
