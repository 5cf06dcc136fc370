import { addedElements } from './added-elements';

/**
 * The one observer of the page. Whoever decorates elements or follows their changes registers here; all of it is done
 * together, once a frame, before the page is painted. A page at rest costs nothing.
 */

/** What has changed within a frame. Whatever several followers ask for is looked up once. */
export class PageChanges {
  readonly records: readonly MutationRecord[];
  readonly #arrivals: MutationRecord[] = [];
  readonly #edited = new Set<Element>();
  readonly #marked: [HTMLElement, string][] = [];
  readonly #added = new Map<string, ReadonlySet<HTMLElement>>();
  #editedPlaces: readonly Element[] | undefined;

  constructor(records: readonly MutationRecord[]) {
    this.records = records;
    for (const record of records) {
      const { target, attributeName } = record;
      if (attributeName) {
        if (target instanceof HTMLElement) this.#marked.push([target, attributeName]);
        continue;
      }
      const element = target instanceof Element ? target : target.parentElement;
      if (element) this.#edited.add(element);
      if (bringsElements(record)) this.#arrivals.push(record);
    }
  }

  /** Matching elements that came into the page, each once. */
  added(selector: string): ReadonlySet<HTMLElement> {
    const known = this.#added.get(selector);
    if (known) return known;
    const found = addedElements(this.#arrivals, selector);
    this.#added.set(selector, found);
    return found;
  }

  /** The nearest matching elements at or around the places where content came, went or got another text. */
  around(selector: string): Set<HTMLElement> {
    if (!places.has(selector)) {
      places.add(selector);
      this.#editedPlaces = undefined;
    }
    this.#editedPlaces ??= elementsWithin(this.#edited, [...places].join());
    const found = new Set<HTMLElement>();
    for (const element of this.#editedPlaces) {
      const nearest = element.closest<HTMLElement>(selector);
      if (nearest) found.add(nearest);
    }
    return found;
  }

  /** Elements of which one of these attributes has changed. */
  withAttribute(names: readonly string[]): Set<HTMLElement> {
    const changed = this.#marked.filter(([, name]) => names.includes(name));
    return new Set(changed.map(([element]) => element));
  }
}

/** All that followers have asked to know the surroundings of. Most changes are in none of it, and one look tells. */
const places = new Set<string>();

function bringsElements({ addedNodes }: MutationRecord): boolean {
  for (const node of addedNodes) if (node instanceof Element) return true;
  return false;
}

/** Those that match or stand in something that does. Five thousand cells of a list have most ancestors in common. */
function elementsWithin(elements: Iterable<Element>, selector: string): Element[] {
  const outside = new Set<Element>();
  const isWithin = (element: Element | null): boolean => {
    if (!element || outside.has(element)) return false;
    if (element.matches(selector) || isWithin(element.parentElement)) return true;
    outside.add(element);
    return false;
  };
  return [...elements].filter(isWithin);
}

type Changed = (changes: PageChanges) => void;

const followers = new Set<Changed>();
const attributes = new Set<string>();
let observer: MutationObserver | null = null;
let waiting: MutationRecord[] = [];
let frame = 0;

function deliver(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  if (!waiting.length) return;
  const changes = new PageChanges(waiting);
  waiting = [];
  for (const changed of followers) {
    try {
      changed(changes);
    } catch (error) {
      // One that fails must not keep the others from their work.
      reportError(error);
    }
  }
}

function collect(records: MutationRecord[]): void {
  waiting = waiting.length ? waiting.concat(records) : records;
  // A hidden page paints no frames; its changes must not pile up until it is shown again.
  if (document.hidden) deliver();
  else frame ||= requestAnimationFrame(deliver);
}

function observe(): void {
  observer ??= new MutationObserver(collect);
  observer.observe(document.documentElement, {
    subtree: true,
    childList: true,
    characterData: true,
    ...(attributes.size ? { attributeFilter: [...attributes] } : {}),
  });
}

function deliverWhenHidden(): void {
  if (document.hidden) deliver();
}

/**
 * Tells of every frame's changes of content and text, and of the named attributes. Other followers ask for attributes
 * of their own, so there may be changes that this follower never named.
 */
export function followPage(changed: Changed, watchedAttributes: readonly string[] = [], signal?: AbortSignal): void {
  if (signal?.aborted) return;
  if (!followers.size) document.addEventListener('visibilitychange', deliverWhenHidden);
  followers.add(changed);
  for (const name of watchedAttributes) attributes.add(name);
  observe();
  signal?.addEventListener('abort', () => {
    followers.delete(changed);
    if (followers.size) return;
    observer?.disconnect();
    attributes.clear();
    waiting = [];
    document.removeEventListener('visibilitychange', deliverWhenHidden);
  });
}
