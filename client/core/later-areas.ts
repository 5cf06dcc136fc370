import { html, setHtml } from './dom';
import { textsRestored } from './kept-texts';
import { type LaterArea, laterAreas } from './later-area-files';
import { insertMarkup } from './later-markup';
import { insertSettings } from './navigation/settings-markup';
import { loadOnDemand } from './on-demand';
import { showFailure } from './requests/show-failure';
import { type Services, services } from './services';

declare const __RELEASE_VERSION__: string;

interface AreaProgram {
  start(): void;
  /** Of the program that the file belongs to. */
  release: string;
  /** What belongs into the area's templates. */
  markup: readonly string[];
}

class NotLoaded extends Error {
  constructor(
    readonly area: LaterArea,
    cause: unknown,
  ) {
    super('这项功能没有加载成功，请检查网络后再试。', { cause });
  }
}

class ReleaseChanged extends Error {
  constructor() {
    super('此页资源版本已变化，请保存工作后刷新页面。');
  }
}

const areas = new Map<LaterArea, Promise<void>>();
/** How to open the pages that somebody went to before their area could be loaded. */
const missedPages = new Map<LaterArea, () => void>();

/** Done when the area has started. After a load that failed, the next call tries again. */
export function areaReady(area: LaterArea): Promise<void> {
  const known = areas.get(area);
  if (known) return known;
  const program = loadProgram(area);
  // Whatever it keeps on this device stands there by then.
  const ready = Promise.all([program, textsRestored()]).then(([{ start, markup }]) => {
    insertMarkup(area, markup);
    start();
    forgetWhyEmpty(area);
    // What came with it may not be for this user.
    services.scopedCapabilityRuntime.apply();
    missedPages.get(area)?.();
    missedPages.delete(area);
  });
  areas.set(area, ready);
  program.catch(() => areas.delete(area));
  void showOpening(area, ready);
  return ready;
}

/** Opens a page that somebody went to in vain, once its program has come after all. */
export function openOnceLoaded(error: unknown, open: () => void): void {
  if (error instanceof NotLoaded) missedPages.set(error.area, open);
}

/** For a page that has the area in its own program: nothing is loaded for it. */
export function startWithPage(area: LaterArea, start: () => void): void {
  start();
  areas.set(area, Promise.resolve());
}

async function loadProgram(area: LaterArea): Promise<AreaProgram> {
  const program = await loadOnDemand<AreaProgram>(area).catch((cause: unknown) => {
    throw new NotLoaded(area, cause);
  });
  // Without a service worker the server gives an old page its newest file.
  if (program.release !== __RELEASE_VERSION__) throw new ReleaseChanged();
  return program;
}

type Member = (...details: never[]) => unknown;
/** Only those that promise an answer can wait for their area. */
type PatientMember = {
  [Name in keyof Services]: Services[Name] extends (...details: never[]) => Promise<unknown> ? Name : never;
}[keyof Services];

/** Until the area is there, these load it and then call its own members. */
export function provideLater(area: LaterArea, ...names: PatientMember[]): void {
  for (const name of names) {
    const standIn = async (...details: never[]): Promise<unknown> => {
      await areaReady(area);
      const member: Member = services[name];
      if (member === standIn) throw new Error(`${area} has no ${name}.`);
      return member(...details);
    };
    Object.assign(services, { [name]: standIn });
  }
}

/** Those that begin with what it brings, and stay empty until then. */
const pagesOf = (area: LaterArea): NodeListOf<HTMLElement> =>
  document.querySelectorAll(
    `.tab-panel:has(> template[data-area="${area}"]:first-child), [data-empty-without="${area}"]`,
  );

/** Its pages say that they are being opened, and why they can't be; a quick line shows nothing of it. */
async function showOpening(area: LaterArea, ready: Promise<void>): Promise<void> {
  forgetWhyEmpty(area);
  const pages = pagesOf(area);
  for (const page of pages) page.setAttribute('aria-busy', 'true');
  try {
    await ready;
  } catch (error) {
    for (const page of pages) sayWhyEmpty(page, area, error);
  }
  for (const page of pages) page.removeAttribute('aria-busy');
}

/** In place of what the page would show. */
function sayWhyEmpty(page: HTMLElement, area: LaterArea, error: unknown): void {
  const note = document.createElement('div');
  note.className = 'card area-missing';
  note.dataset.missingArea = area;
  note.role = 'alert';
  const isOutdated = error instanceof ReleaseChanged;
  setHtml(
    note,
    html`<p>${error instanceof Error && error.message}</p>${isOutdated && html`<button class="key main" type="button">刷新页面</button>`}`,
  );
  note.querySelector('button')?.addEventListener('click', () => location.reload());
  page.prepend(note);
}

function forgetWhyEmpty(area: LaterArea): void {
  for (const note of document.querySelectorAll(`[data-missing-area="${area}"]`)) note.remove();
}

interface Page {
  activate(options?: never): Promise<void> | void;
}
/** The global objects that open a page. */
type PageName = {
  [Name in keyof Window & string]-?: NonNullable<Window[Name]> extends Page ? Name : never;
}[keyof Window & string];

/** Whoever opens the page gets its area first; the area publishes its own object in place of this one. */
export function publishLater(area: LaterArea, name: PageName, panelId: string): void {
  const standIn: Page = {
    async activate(options) {
      const open = async (): Promise<void> => {
        const present: Page | undefined = window[name];
        if (present !== standIn) await present?.activate(options);
      };
      missedPages.delete(area);
      try {
        await areaReady(area);
      } catch (error) {
        openOnceLoaded(error, () => {
          if (document.getElementById(panelId)?.checkVisibility()) open().catch(showFailure);
        });
        throw error;
      }
      await open();
    },
  };
  Object.assign(window, { [name]: standIn });
}

const longestStartMs = 2000;
const retryMs = 10_000;
/** So long the next ones wait for an area: a lost answer mustn't keep them all away. */
const patienceMs = 3000;
const quiet = (): Promise<unknown> => new Promise((resolve) => (window.requestIdleCallback ?? setTimeout)(resolve));

/** One after another, so that the page answers in between. */
export async function loadLaterAreas(pageStands: Promise<void>): Promise<void> {
  await Promise.race([pageStands, new Promise((waited) => setTimeout(waited, longestStartMs))]);
  await quiet();
  insertSettings();
  await loadAll(Object.keys(laterAreas) as LaterArea[]);
}

/** Some work without ever being called, such as what copies the products to the phone: a bad line may only delay them. */
async function loadAll(wanted: readonly LaterArea[]): Promise<void> {
  const missing: LaterArea[] = [];
  let earlier: Promise<unknown> = Promise.resolve();
  for (const area of wanted) {
    await quiet();
    const loading = areaReady(area).catch((error: unknown) => {
      // Who needs it sooner tries by himself, and hears why it can't be loaded.
      if (error instanceof NotLoaded) missing.push(area);
    });
    const patience = new Promise((over) => setTimeout(over, patienceMs));
    // No more than two at a time: a browser has few connections to a server, and the user's questions need them.
    await Promise.race([loading, Promise.all([earlier, patience])]);
    earlier = Promise.all([earlier, loading]);
  }
  await earlier;
  if (missing.length) setTimeout(() => void loadAll(missing), retryMs);
}
