/*
 * Gives a page a blank camera picture and a barcode decoder that reports whatever labels the test
 * names. giveTrayCamera has to be called before the page loads, because it works through an init
 * script; showTray then replaces the list, and each later decode answers from it.
 */
import type { BrowserContext, Page } from '@playwright/test';
import type {} from '../client/inquiry/barcode-reading/services';

/** A camera whose pictures nobody has to read: the test says which labels lie before it. */

declare global {
  interface Window {
    showTray?(barcodes: readonly string[]): void;
  }
}

/** The device needs `makeFaulty` too. */
export const giveTrayCamera = (device: BrowserContext): Promise<unknown> => device.addInitScript(installCamera);

export const showTray = (page: Page, barcodes: readonly string[]): Promise<void> =>
  page.evaluate((inView) => window.showTray?.(inView), barcodes);

/** Runs in the page, before its own scripts. */
function installCamera(): void {
  const size = { width: 320, height: 180 };
  const table = Object.assign(document.createElement('canvas'), size);
  // A canvas stream yields a new frame only when the canvas is painted, so it is painted again ten
  // times a second.
  setInterval(() => table.getContext('2d')?.fillRect(0, 0, size.width, size.height), 100);
  if (navigator.mediaDevices) navigator.mediaDevices.getUserMedia = async () => table.captureStream();

  let inView: readonly string[] = [];
  window.showTray = (barcodes) => {
    inView = barcodes;
  };
  window.VarnoLocalBarcodeDecoder = {
    engine: 'compiled',
    ready: async () => {},
    diagnostics: () => ({ engine: 'compiled', ready: true, calls: 0, lastMs: 0, rejected: 0, lastFoundAt: 0 }),
    decode: () =>
      inView.map((rawValue, place) => {
        // Eight labels to a row in steps of 40: place 9 gets x 40 and y 40. The picture holds five
        // rows, 40 labels; later ones would lie below its edge.
        const [x, y] = [40 * (place % 8), 40 * Math.floor(place / 8)];
        const [right, bottom] = [x + 30, y + 20];
        return {
          rawValue,
          cornerPoints: [
            { x, y },
            { x: right, y },
            { x: right, y: bottom },
            { x, y: bottom },
          ],
        };
      }),
  };
}
