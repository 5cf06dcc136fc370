import { barcodeEngine, onDemandBundles, releaseVersion } from './pages.ts';

// What the build writes into the client, for tests that load its files as they are.
Object.assign(globalThis, {
  __RELEASE_VERSION__: releaseVersion,
  __BARCODE_ENGINE__: `/${barcodeEngine.file}`,
  __ON_DEMAND__: Object.fromEntries(Object.entries(onDemandBundles).map(([name, entry]) => [name, `/${entry}`])),
});
