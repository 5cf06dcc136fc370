import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * The Chromium that tests drive: `CHROMIUM_PATH`, else one on PATH, else the one Playwright keeps for itself. The one
 * without windows does a third less for each page, as it has no address bar to prepare.
 */
export function chromiumPath(): string | undefined {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH;
  for (const name of ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome']) {
    for (const folder of (process.env.PATH ?? '').split(delimiter)) {
      const path = join(folder, name);
      try {
        accessSync(path, constants.X_OK);
        return path;
      } catch {
        // not in this folder
      }
    }
  }
  return undefined;
}

export const chromiumArguments = [
  // Keeps the browser from calling out on a machine without a way out.
  '--disable-background-networking',
  '--disable-component-update',
  // The one without windows would draw letters otherwise than the one that people use.
  '--font-render-hinting=slight',
];

/** For tests of single pages: what one of them asks of the internet fails at once, on every machine. */
export const withoutInternet = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1';
