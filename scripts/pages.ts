import packageRecord from '../package.json' with { type: 'json' };

export const releaseVersion: string = packageRecord.version;

export interface PageDefinition {
  /** File name of the page, its script and its style. */
  name: string;
  markup: string;
  script?: string;
  style?: string;
}

const page = (name: string): PageDefinition => ({
  name,
  markup: `client/pages/${name}/index.html`,
  script: `client/pages/${name}/main.ts`,
  style: `client/pages/${name}/page.css`,
});

export const pages: PageDefinition[] = [
  page('app'),
  page('login'),
  page('employee'),
  page('admin'),
  page('database-setup'),
  page('device-setup'),
  page('official-preview'),
  page('android-download'),
  page('layout-preview'),
  page('retired-web'),
];

/**
 * What a page can include beside its own program: the script and the style of this name. No page does today, so none starts
 * slower for them.
 */
export const addOns: Required<Omit<PageDefinition, 'markup'>>[] = [
  {
    name: 'integrated-header',
    script: 'client/pages/add-ons/integrated-header.ts',
    style: 'client/ui/frame/integrated-header.css',
  },
  {
    name: 'printer-connection',
    script: 'client/pages/add-ons/printer-connection.ts',
    style: 'client/label-print/connection-panel/panel.css',
  },
  {
    name: 'credential-validity',
    script: 'client/pages/add-ons/credential-validity.ts',
    style: 'client/calendar/pickers/credential-validity.css',
  },
];

/** Name of the program file and its entry. Pages get it by `loadOnDemand`. */
export const onDemandBundles: Record<string, string> = {
  ed25519: 'client/core/offline/ed25519.ts',
  'compiled-barcode-decoder': 'client/inquiry/barcode-decoder/compiled.ts',
  'script-barcode-decoder': 'client/inquiry/barcode-decoder/script.ts',
};

/** What the compiled barcode decoder runs. */
export const barcodeEngine = {
  name: 'barcode-engine.wasm',
  file: 'node_modules/zxing-wasm/dist/reader/zxing_reader.wasm',
};
