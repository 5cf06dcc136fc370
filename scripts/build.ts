import { randomUUID } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type BuildOptions, build as bundle, type Plugin } from 'esbuild';
import { furtherRooms, type LaterArea, laterAreas } from '../client/core/later-area-files.ts';
import { drawings } from '../client/ui/look/drawings.ts';
import { type IconName, icon } from '../client/ui/look/icons.ts';
import { printFonts } from '../server/label-print/drawing/font-files.ts';
import { borrow, lend } from './later-areas.ts';
import { addOns, barcodeEngine, onDemandBundles, pages, releaseVersion } from './pages.ts';
import { isReleased, makeRelease, type ProgramFiles, sha256, tagged } from './release.ts';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const client = join(root, 'client');

interface ClientBuild {
  outDir: string;
  /** Pages reload when the program is built anew. */
  reloading?: boolean;
  minify?: boolean;
  /** The package's own, unless a test publishes a newer one. */
  version?: string;
}

/** What begins with a slash in a style or an import is an address of the site. (`external` would also match our own files.) */
const siteAddresses: Plugin = {
  name: 'site-addresses',
  setup(build) {
    build.onResolve({ filter: /^\// }, ({ path, kind }) =>
      kind === 'entry-point' ? undefined : { path, external: true },
    );
  },
};

/** Builds the whole client into a folder that the server can serve as it is. */
export async function buildClient({
  outDir,
  reloading = false,
  minify = true,
  version = releaseVersion,
}: ClientBuild): Promise<void> {
  const engine = readFileSync(join(root, barcodeEngine.file));
  const shared: BuildOptions = {
    bundle: true,
    write: false,
    format: 'iife',
    target: 'es2022',
    charset: 'utf8',
    legalComments: 'none',
    minify,
    absWorkingDir: root,
    plugins: [siteAddresses],
    define: {
      __RELEASE_VERSION__: JSON.stringify(version),
      __BARCODE_ENGINE__: JSON.stringify(tagged(barcodeEngine.name, engine)),
    },
    logLevel: 'silent',
  };

  const assets = readAssets(join(client, 'assets'));
  const programAssets: ProgramFiles = new Map([...assets].filter(([name]) => isProgramAsset(name)));
  const laterParts: LaterParts = new Map();
  const frames = pages.map(
    ({ name, markup }) => [name, withAreas(readFileSync(join(root, markup), 'utf8'), laterParts)] as const,
  );
  const partsOf = (area: string): string[] =>
    (laterParts.get(area) ?? []).map((part) => finishedMarkup(part, programAssets));
  const lentModules = new Set<string>();
  const onDemand = new Map(
    (await Promise.all([buildOnDemand(shared), buildLaterAreas(shared, version, partsOf, lentModules)])).flatMap(
      (files) => [...files],
    ),
  );
  const addresses = Object.fromEntries(
    [...onDemand].map(([name, bytes]) => [basename(name, '.js'), tagged(name, bytes)]),
  );
  const programs = await buildPagePrograms(
    { ...shared, define: { ...shared.define, __ON_DEMAND__: JSON.stringify(addresses) } },
    lend(root, 'client/pages/app/main.ts', laterNames.flatMap(foldersOf), lentModules),
  );
  const program: ProgramFiles = new Map([
    [barcodeEngine.name, engine],
    ...onDemand,
    ...(await buildAddOns(shared)),
    ...programs,
    ...programAssets,
  ]);
  const watch = await buildWatch(shared);

  const folder = `${outDir}.new-${randomUUID()}`;
  try {
    mkdirSync(folder, { recursive: true });
    if (existsSync(join(client, 'assets'))) cpSync(join(client, 'assets'), folder, { recursive: true });
    for (const [name, bytes] of program) write(folder, name, bytes);
    const markup = new Map(
      frames.map(([name, frame]) => {
        const text = watched(finishedMarkup(frame, program), watch);
        return [`${name}.html`, Buffer.from(reloading ? text.replace('<head>', `<head>${reloadScript}`) : text)];
      }),
    );
    for (const [name, bytes] of markup) write(folder, name, bytes);
    for (const [name, path] of printFonts) write(folder, `print-fonts/${name}`, readFileSync(path));
    const offlinePages = [...markup].filter(([name]) => name === 'app.html' || name === 'login.html');
    await writeRelease(folder, version, new Map([...program, ...offlinePages]), shared);
    await buildHosts(folder, shared);
    putInPlace(folder, outDir);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** A shop that shows these pages has them all at any moment. */
function putInPlace(folder: string, outDir: string): void {
  const former = `${folder}-former`;
  if (existsSync(outDir)) renameSync(outDir, former);
  renameSync(folder, outDir);
  rmSync(former, { recursive: true, force: true });
}

/** The server tells a developer's open pages of each new build. It stands before what a page forbids its scripts. */
const reloadScript = `<script>new EventSource('/__rebuilt').addEventListener('rebuilt', () => location.reload())</script>`;

function write(outDir: string, name: string, bytes: Buffer): void {
  const path = join(outDir, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, bytes);
}

function readAssets(folder: string): ProgramFiles {
  const files: ProgramFiles = new Map();
  if (!existsSync(folder)) return files;
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const path = join(entry.parentPath, entry.name);
    files.set(relative(folder, path).split(sep).join('/'), readFileSync(path));
  }
  return files;
}

/** Data and the long recording are fetched when they are needed; the rest is there without a network too. */
function isProgramAsset(name: string): boolean {
  return name !== 'calendar-user-audio.mp3' && !name.endsWith('.json');
}

/** Stands in the pages themselves: as a file it could get lost like those that it looks after. */
async function buildWatch(shared: BuildOptions): Promise<string> {
  const result = await bundle({ ...shared, entryPoints: ['client/core/page-files.ts'] });
  return result.outputFiles?.[0]?.text.trim() ?? '';
}

/** Before all that it looks after, and before a page forbids scripts in its markup. The encoding has to come first. */
function watched(markup: string, watch: string): string {
  const files = [...markup.matchAll(/<(?:script|link rel="stylesheet") (?:src|href)="([^"]+)"/g)].map(
    ([, file]) => file,
  );
  return markup.replace(
    '<meta charset="utf-8">',
    (encoding) => `${encoding}<script data-files="${files.join(' ')}">${watch}</script>`,
  );
}

/** For a page's `loadOnDemand`. */
async function buildOnDemand(shared: BuildOptions): Promise<ProgramFiles> {
  const entries = Object.entries(onDemandBundles);
  return new Map(await Promise.all(entries.map((entry) => buildApart({ ...shared, format: 'esm' }, ...entry))));
}

async function buildAddOns(shared: BuildOptions): Promise<ProgramFiles> {
  return new Map(await Promise.all(addOns.map(({ name, script }) => buildApart(shared, name, script))));
}

/** It has its own copy of what it imports; the page's state and services can't be among it. */
async function buildApart(options: BuildOptions, name: string, entry: string): Promise<[string, Buffer]> {
  const result = await bundle({ ...options, entryPoints: [entry], outfile: `${name}.js`, metafile: true });
  const inputs = Object.keys(result.metafile?.inputs ?? {});
  const forbidden = inputs.find((input) => /client\/core\/(services|state)\.ts$/.test(input));
  if (forbidden) throw new Error(`${entry} is built apart from the page and must not import ${forbidden}.`);
  return [`${name}.js`, Buffer.from(result.outputFiles?.[0]?.contents ?? [])];
}

const laterNames = Object.keys(laterAreas) as LaterArea[];
const foldersOf = (area: LaterArea): string[] => [dirname(laterAreas[area]), ...(furtherRooms[area] ?? [])];

/** `lentModules` takes what the main page has to lend them. */
async function buildLaterAreas(
  shared: BuildOptions,
  version: string,
  partsOf: (area: string) => string[],
  lentModules: Set<string>,
): Promise<ProgramFiles> {
  const buildArea = async (area: LaterArea): Promise<[string, Buffer]> => {
    const name = `${area}.js`;
    if (!isReleased(name)) throw new Error(`No release contains ${name}: the area wouldn't open without a network.`);
    const result = await bundle({
      ...shared,
      format: 'esm',
      entryPoints: [laterAreas[area]],
      outfile: name,
      // Names of their own: the area may have a function `release`.
      footer: {
        js: `const releaseOfArea = ${JSON.stringify(version)}, markupOfArea = ${JSON.stringify(partsOf(area))};
          export { releaseOfArea as release, markupOfArea as markup };`,
      },
      plugins: [siteAddresses, borrow(root, foldersOf(area), lentModules)],
    });
    return [name, Buffer.from(result.outputFiles?.[0]?.contents ?? [])];
  };
  return new Map(await Promise.all(laterNames.map(buildArea)));
}

/** The main page lends to what loads later; another page has in its own program whatever it needs. */
async function buildPagePrograms(options: BuildOptions, lending: Plugin): Promise<ProgramFiles> {
  const files: ProgramFiles = new Map();
  const entries = new Map<string, string>([['shell-bootstrap', 'client/core/host/shell-bootstrap.ts']]);
  for (const page of pages) {
    if (page.script) entries.set(page.name, page.script);
  }
  const styles = new Map([...pages, ...addOns].flatMap(({ name, style }) => (style ? [[name, style] as const] : [])));
  const build = async (sources: Map<string, string>, ...further: Plugin[]): Promise<void> => {
    const entryPoints = [...sources].map(([out, source]) => ({ in: source, out }));
    const plugins = [...(options.plugins ?? []), ...further];
    const result = await bundle({ ...options, plugins, entryPoints, outdir: '.' });
    for (const file of result.outputFiles ?? []) files.set(basename(file.path), Buffer.from(file.contents));
  };
  const mainPage = new Map([...entries].filter(([name]) => name === 'app'));
  entries.delete('app');
  await Promise.all([build(mainPage, lending), build(entries), build(styles)]);
  return files;
}

/** The markup of each area that loads later, in the parts in which the page has it. */
type LaterParts = Map<string, string[]>;

/**
 * Puts the areas' markup into a page's frame. A template that holds nothing but a part of an area that loads later stays
 * empty, with the part's number: the part goes into `later`, to come with the area's program.
 */
function withAreas(frame: string, later: LaterParts): string {
  const included = /<!-- include ([\w./-]+) -->/g;
  const templates = /(<template data-area="([\w-]+)")>(<!-- include [\w./-]+ -->)(?=<\/template>)/g;
  return frame
    .replace(templates, (whole, opening: string, area: string, part: string) => {
      if (!(area in laterAreas)) return whole;
      const markup = withAreas(part, later);
      const parts = later.get(area) ?? [];
      later.set(area, [...parts, markup]);
      return `${opening} data-part="${parts.length}">`;
    })
    .replace(included, (_, path: string) => withAreas(readFileSync(join(client, path), 'utf8'), later));
}

/** Puts the icons and the tagged addresses into a page's markup. */
function finishedMarkup(markup: string, program: ProgramFiles): string {
  return markup
    .replace(/\{icon ([\w]+)(?: ([\w -]+))?\}/g, (_, name: string, classes = '') => icon(name as IconName, classes))
    .replace(/\{drawing (\w+)\}/g, (_, name: string) => drawing(name))
    .replace(/(href|src)="\/([\w./-]+)"/g, (whole, attribute: string, name: string) => {
      const bytes = program.get(name);
      // Without the slash, so that a page opened from the disk finds its files too. Every page stands at the root.
      return bytes ? `${attribute}="${tagged(name, bytes).slice(1)}"` : whole;
    });
}

function drawing(name: string): string {
  const markup = (drawings as Record<string, string>)[name];
  if (markup === undefined) throw new Error(`There is no drawing "${name}".`);
  return markup;
}

async function writeRelease(
  outDir: string,
  version: string,
  program: ProgramFiles,
  shared: BuildOptions,
): Promise<void> {
  const { manifest, worker } = await makeRelease(version, program, shared);
  write(outDir, 'web-release.json', manifest);
  write(outDir, 'sw.js', worker);
  const published = readAssets(outDir);
  const integrity = Object.fromEntries([...published].sort().map(([name, bytes]) => [name, sha256(bytes)]));
  write(outDir, 'release-integrity.json', Buffer.from(JSON.stringify({ schema: 1, assets: integrity })));
}

/** The stand-ins for the phone app and the desktop shell; no release contains them. */
async function buildHosts(outDir: string, shared: BuildOptions): Promise<void> {
  const entryPoints = ['android', 'windows'].map((name) => ({ in: `hosts/${name}.ts`, out: name }));
  const result = await bundle({ ...shared, entryPoints, outdir: 'hosts' });
  for (const file of result.outputFiles ?? [])
    write(outDir, `hosts/${basename(file.path)}`, Buffer.from(file.contents));
}
