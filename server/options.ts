/** Nothing is wrong with the program: its user has to change what the message names. */
export class CannotStart extends Error {}

export interface ServerOptions {
  /** Port of the product's pages; 0 takes a free one. */
  port: number;
  /** Port of the store's database host, 3001 to 3011; 0 takes the first free one of these, 'any' one of all there are. */
  hostPort: number | 'any';
  dataDir: string;
  /** The built client. */
  clientDir: string;
  /** Made at random at each start when absent. */
  demoPassword?: string;
  demoProducts: number;
  /** Receipts of its last two years; without a number it has sixty days behind it. */
  demoSales?: number;
  /** Payments at its till in the last two years; without a number, those of its receipts. */
  demoPayments?: number;
  /** Serve the pages with the stand-in for the phone app or the desktop shell. */
  shownAs?: 'android' | 'windows';
  /** Pages may listen at `/__rebuilt` for `programRebuilt`. */
  reloading?: boolean;
}

export interface RunningShop {
  /** http://localhost and the port. */
  url: string;
  hostUrl: string;
  /** Absent where there is no demonstration. */
  demoPassword?: string;
  /** Somebody can sign in; else the first visitor sets the shop up. */
  hasAccounts: boolean;
  /** The file of the shop that this computer serves, should it be missing, empty or unreadable. */
  damagedStore?: string;
  /** What has become of lost accounts; else empty. */
  accountsNote: string;
  /** Open pages reload. */
  programRebuilt(): void;
  close(): Promise<void>;
}
